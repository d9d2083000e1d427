/** Hooks of the first view whose answers nothing else imports, and those whose answers load only when they are needed. */
import { makeRoom } from '../core/storage/make-room';
import { showUnsavedMark } from '../core/storage/unsaved';
import '../objects/layers/pin-images';
import '../overlays/tweaks/apply-tweaks';
import { createPluginManager } from '../plugins/running';
import { drawUnsavedMark } from '../ui/unsaved-mark';

showUnsavedMark.connect(drawUnsavedMark);

const ownFields = () => import('../objects/store/own-fields');
makeRoom.connect(
  async () =>
    (await (await ownFields()).forgetOwnFields()) || (await import('../offline/tiles/tile-budget')).makeRoomForItems(),
);
createPluginManager.connect(async () => (await import('./plugins')).startPluginHost());
