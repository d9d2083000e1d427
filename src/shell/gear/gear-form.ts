/** The form for one item of the pack list. */
import { translateText } from '../../core/i18n/translation';
import { createRecordForm } from '../../ui/records/record-form';
import { gearList, readGearFields } from './gear-list';

/**
 * The form shares readGearFields with gearList, so typed values get the same defaults and limits
 * as stored ones.
 */
const form = createRecordForm({
  formId: 'gearForm',
  list: gearList,
  readFields: readGearFields,
  // A function, so that the texts are translated when they are asked for and not while this module
  // loads.
  texts: () => ({
    add: translateText('Add Gear Item'),
    edit: translateText('Edit Gear Item'),
    added: translateText('Gear added'),
    updated: translateText('Gear updated'),
  }),
});

export const openGearAddForm = form.openEmpty;
export const editGearItem = form.edit;
export const saveGearItem = form.save;
export const closeGearForm = form.close;
export const leaveGearForm = form.leave;
