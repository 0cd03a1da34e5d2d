// Prints what the stage tells assistants about its transitions: {"ok": true, "text"}.
import { transitionGuide } from './transitions.js';

process.stdout.write(`${JSON.stringify({ ok: true, text: transitionGuide() })}\n`);
