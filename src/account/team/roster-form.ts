/** The form for one member of the roster. */
import { translateText } from '../../core/i18n/translation';
import { createRecordForm } from '../../ui/records/record-form';
import { readMemberFields, roster } from './roster';

const form = createRecordForm({
  formId: 'teamForm',
  list: roster,
  readFields: readMemberFields,
  // Wrapped in a function so that the translations needn't be fixed while the module loads.
  texts: () => ({
    add: translateText('Add Team Member'),
    edit: translateText('Edit Team Member'),
    added: translateText('Member added'),
    updated: translateText('Member updated'),
  }),
});

/**
 * These are handed out as bare functions of one shared form, so they are called without `form` as
 * their `this`.
 */
export const openTeamAddForm = form.openEmpty;
export const editTeamMember = form.edit;
export const saveTeamMember = form.save;
export const closeTeamForm = form.close;
export const leaveTeamForm = form.leave;
