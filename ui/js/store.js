import { api } from './api.js';
import { saveRequest } from './session/saver.js';
import { Session as BareSession } from './session/session.js';
import { toast } from './ui.js';

const services = {
  save: (_, base, texts, held) => api('project.save', saveRequest(base, texts, held)),
  toast,
};

/** The editing session of the page: saves through the program and speaks through toasts. */
export class Session extends BareSession {
  constructor(project) {
    super(project, services);
  }
}
