import { givenEntry, makeEntry } from '../entries/changes';
import { toEntry } from '../entries/responses';
import { route } from '../http/route';
import { mailConfirmations } from '../lists/formMails';
import { demandAnswers, demandFormCaptcha, findForm, onlyAnswers } from '../lists/forms';

export default [
  route('POST /api/v1/lists/:listAllId/forms/:viewAllId/entries', 'list: createListEntries', {
    body: givenEntry,
    handle({ list, grant, params, body }) {
      const form = findForm(list.id, params.viewAllId);
      demandFormCaptcha(form);
      demandAnswers(list, form, body);
      const answers = grant.permissions.includes('getListEntries') ? body : onlyAnswers(list, form, body);
      const entry = makeEntry(list, grant, answers, { isFromForm: true, isSent: true });
      mailConfirmations(list, form, entry);
      return toEntry(entry);
    },
  }),
];
