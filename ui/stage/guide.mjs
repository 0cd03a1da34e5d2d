// Prints what the stage tells assistants about "transitions" or "fields": {"ok": true, "text"}.
import { fieldsGuide } from './ops/fields-guide.js';
import { transitionGuide } from './transitions.js';

const text = process.argv[2] === 'fields' ? fieldsGuide() : transitionGuide();
process.stdout.write(`${JSON.stringify({ ok: true, text })}\n`);
