/** Who is online, on how many devices. */
import { userChanged } from '../../core/app-events';
import { isDesktop } from '../../core/host';
import { announcePresence, onlineDevices } from '../../core/sync';
import { getMyMemberIdentity } from './identity';

let announced = '';

/** Tells the other devices who works here. The channel tells them when this one drops out. */
export function announceMyOfficePresence(): void {
  const { id, name, devId } = getMyMemberIdentity();
  const member = id && name;
  if (member === announced) return;
  announced = member;
  announcePresence(member ? { name, devId, device: isDesktop() ? 'PC' : '모바일' } : undefined);
}

export function followPresence(): void {
  userChanged.on(announceMyOfficePresence);
}

/** The members who are online, each with the number of their devices. */
export function onlineMembers(): ReadonlyMap<string, number> {
  const found = new Map<string, number>();
  for (const { name } of onlineDevices()) found.set(name, (found.get(name) ?? 0) + 1);
  return found;
}

export function onlineSummary() {
  const members = onlineMembers();
  const devices = [...members.values()].reduce((sum, count) => sum + count, 0);
  const people = Math.max(1, members.size);
  const names = [...members].map(([name, count]) => (count > 1 ? `${name}(${count}대)` : name));
  return {
    people,
    label: `🟢 ${people}명 접속`,
    title: `현재 접속 중 (${people}명 · ${Math.max(1, devices)}대): ${names.join(', ')}`,
  };
}

export function hasDuplicateSameNameOnlinePeer(): boolean {
  const { name, devId } = getMyMemberIdentity();
  return onlineDevices().some((device) => device.name === name && device.devId !== devId);
}
