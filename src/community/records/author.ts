import { command } from '../../core/command';
import { readLocal, writeLocal } from '../../core/device/local-storage';

const DEVICE_ID = 'zodaz_device_id';

let unsaved = '';

/** By this a device knows its own records again. It gives no right: the cloud has its own record of authors. */
export const getOrCreateDeviceId = command('getOrCreateDeviceId', (): string => {
  const stored = readLocal(DEVICE_ID) || unsaved;
  if (stored) return stored;
  const random = Array.from(crypto.getRandomValues(new Uint8Array(8)), (byte) => (byte % 36).toString(36));
  unsaved = `dev-${random.join('')}-${Date.now().toString(36).slice(-4)}`;
  writeLocal(DEVICE_ID, unsaved);
  return unsaved;
});

export const isOwn = ({ authorDeviceId, isSeed }: { authorDeviceId?: string; isSeed?: boolean }) =>
  !isSeed && Boolean(authorDeviceId) && authorDeviceId === getOrCreateDeviceId();
