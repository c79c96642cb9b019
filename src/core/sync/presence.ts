/** Which of the workspace's devices are online, and who works there. The cloud forgets a device that drops out. */
import { channelOpened, presenceChanged } from '../app-events';
import { cloud, isLive } from './transfer/client';

/** As it travels between the devices. */
export interface OnlineDevice {
  devId: string;
  name: string;
  device: 'PC' | '모바일';
  /** When it was announced, in milliseconds. */
  at: number;
}

let own: Omit<OnlineDevice, 'at'> | undefined;

function track(): void {
  if (!isLive()) return;
  const channel = cloud.channel!;
  const told = own ? channel.track({ uid: own.devId, ...own, at: Date.now() }) : channel.untrack();
  told.catch((error) => console.warn('[presence]', error));
}
channelOpened.on(track);

/** Tells the others who works here, or that nobody does: now, and after every reconnection. */
export function announcePresence(device: Omit<OnlineDevice, 'at'> | undefined): void {
  own = device;
  track();
  presenceChanged.emit();
}

/** The devices that are online, this one too. Follow `presenceChanged`. */
export function onlineDevices(): OnlineDevice[] {
  const tracked: OnlineDevice[] = Object.values(cloud.channel?.presenceState<OnlineDevice>() ?? {}).flat();
  // While a connection is replaced, a device may be tracked twice.
  const latest = new Map(tracked.sort((a, b) => a.at - b.at).map((device) => [device.devId, device]));
  if (own) latest.set(own.devId, { at: Date.now(), ...own });
  return [...latest.values()];
}
