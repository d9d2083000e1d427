/** Hooks of the first view whose answers nothing else imports, and those whose answers load only when they are needed. */
import { attempt } from '../core/error-log';
import { makeRoom } from '../core/storage/make-room';
import { showUnsavedMark } from '../core/storage/unsaved';
import '../objects/layers/pin-images';
import '../overlays/tweaks/apply-tweaks';
import { keepLeftFields } from '../objects/store/item-storage';
import { createPluginManager } from '../plugins/running';
import { drawUnsavedMark } from '../ui/unsaved-mark';

showUnsavedMark.connect(drawUnsavedMark);

const ownFields = () => import('../objects/store/own-fields');
keepLeftFields.connect((stored) => attempt('keep-own-fields', async () => (await ownFields()).keepLeft(stored)));
makeRoom.connect(
  async () =>
    (await (await ownFields()).forgetOwnFields()) || (await import('../offline/tiles/tile-budget')).makeRoomForItems(),
);
createPluginManager.connect(async () => (await import('./plugins')).startPluginHost());
