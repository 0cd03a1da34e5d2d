import { api } from './api.js';
import { Session as BareSession } from './session/session.js';
import { toast } from './ui.js';

const services = {
  save: (project, base) => api('project.save', { project, base }),
  toast,
};

/** The editing session of the page: saves through the program and speaks through toasts. */
export class Session extends BareSession {
  constructor(project) {
    super(project, services);
  }
}
