// Reads the settings of a definition: each wrong one is told in the same words, and reading goes on.
import { isPlain } from '../model/numbers.js';
import { collapse, shown } from './texts.js';

export const isText = (value) => typeof value === 'string';
export const isGiven = (value) => value !== undefined && value !== null;

/** A value as a sentence quotes it. */
export const said = (value) =>
  `"${shown(isText(value) ? value : (JSON.stringify(value) ?? String(value)))}"`;

/** Readers that note problems and warnings as {where, message}. */
export function reader() {
  const errors = [];
  const warnings = [];
  const problem = (where, message) => {
    errors.push({ where, message });
  };
  const warn = (where, message) => {
    warnings.push({ where, message });
  };

  /** A number within lo..hi. What fails answers `other`. */
  const number = (where, value, { lo, hi, whole = false, required = false, other }) => {
    if (!isGiven(value)) {
      if (required) problem(where, 'is missing.');
      return other;
    }
    let wrong = '';
    if (typeof value !== 'number' || !Number.isFinite(value)) wrong = 'must be a number.';
    else if (whole && !Number.isInteger(value)) wrong = 'must be a whole number.';
    else if (value < lo || value > hi) wrong = `must be from ${lo} to ${hi}; it is ${value}.`;
    if (!wrong) return value || 0;
    problem(where, wrong);
    return other;
  };

  /** A text on one line with 1 to `max` characters. */
  const line = (where, value, max, required = true) => {
    if (!isGiven(value) && !required) return '';
    const text = isText(value) ? collapse(value.toWellFormed()) : '';
    if (!isGiven(value)) problem(where, 'is missing.');
    else if (!isText(value)) problem(where, 'must be a text.');
    else if (!text || [...text].length > max) problem(where, `must have 1 to ${max} characters.`);
    else return text;
    return '';
  };

  const choice = (where, value, list, other) => {
    if (!isGiven(value)) return other;
    if (list.includes(value)) return value;
    problem(where, `must be one of ${list.join(', ')}; it is ${said(value)}.`);
    return other;
  };

  /** An object; what is none answers {} and is a problem. */
  const record = (where, value, help) => {
    if (isPlain(value)) return value;
    problem(where, isGiven(value) ? `must be an object ${help}.` : `is missing. Write ${help}.`);
    return {};
  };

  return { errors, warnings, problem, warn, number, line, choice, record };
}
