import { api } from './api.js';
import { Session as BareSession } from './session/session.js';
import { jsonOf } from './session/steps.js';
import { toast } from './ui.js';

const services = {
  save(project, base, texts) {
    const body = new Map([['project', jsonOf(texts)]]);
    if (base !== undefined) body.set('base', JSON.stringify(base));
    return api('project.save', jsonOf(body));
  },
  toast,
};

/** The editing session of the page: saves through the program and speaks through toasts. */
export class Session extends BareSession {
  constructor(project) {
    super(project, services);
  }
}
