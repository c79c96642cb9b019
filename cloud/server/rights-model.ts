/** Who may do what in a firm: the rule of docs/cloud.md. It knows nothing of the database, which is compared with it. */
const LEVELS = ['guest', 'viewer', 'staff', 'manager', 'admin'] as const;
export type Level = (typeof LEVELS)[number];

export interface Person {
  id: string;
  role: Exclude<Level, 'guest'>;
  pin: string;
}

export interface Device {
  isIn: boolean;
  isFounder: boolean;
  byStaffLink: boolean;
  /** For whom it acts; nobody has said it yet when there is none. */
  person?: string | undefined;
  /** The last PIN of that person that was entered here. */
  pin: string;
  /** Which of the firm's passcodes was entered here last. */
  passcode: number;
}

export interface Firm {
  passcode: string;
  /** How many passcodes it has had. */
  passcodes: number;
  people: Person[];
  devices: Device[];
}

export const reaches = (level: Level | undefined, least: Level) =>
  level !== undefined && LEVELS.indexOf(level) >= LEVELS.indexOf(least);

const isKey = (person: Person | undefined) => person?.role === 'admin' && person.pin !== '';
const hasKey = ({ people }: Firm) => people.some(isKey);
/** Code and passcode are all there is until an administrator has a PIN. */
const isOpenTo = (firm: Firm, device: Device) => !hasKey(firm) && !device.byStaffLink;
const personOf = ({ people }: Firm, device: Device) => people.find(({ id }) => id === device.person);

/** What the device may do now; none when it is closed. */
export function levelOf(firm: Firm, device: Device): Level | undefined {
  const person = personOf(firm, device);
  if (!device.isIn) return undefined;
  if (!device.person) return isOpenTo(firm, device) ? 'admin' : 'staff';
  if (!person) return undefined;
  if (person.pin) return device.pin === person.pin ? person.role : 'guest';
  return reaches(person.role, 'manager') && !isOpenTo(firm, device) ? 'staff' : person.role;
}

export const holdsKeys = (firm: Firm, device: Device) =>
  levelOf(firm, device) === 'admin' && (hasKey(firm) || device.isFounder);

/** To read the passcode on a device that it has shut out would open that device again. */
export const readsPasscode = (firm: Firm, device: Device) =>
  levelOf(firm, device) === 'admin' && (!firm.passcode || device.passcode === firm.passcodes);

function mayStay(firm: Firm, device: Device): boolean {
  if (device.person && !personOf(firm, device)) return false;
  if (!firm.passcode || device.passcode === firm.passcodes) return true;
  return levelOf(firm, device) === 'admin' && hasKey(firm) && !device.byStaffLink;
}

export function closeDevices(firm: Firm): void {
  for (const device of firm.devices) device.isIn &&= mayStay(firm, device);
}

export function open(firm: Firm, device: Device, passcode: string, byStaffLink: boolean): void {
  // An owner who tries his own staff link before he has a PIN would lock himself out.
  device.byStaffLink ||= byStaffLink && (hasKey(firm) || !device.isFounder);
  closeDevices(firm);
  const isRight = !firm.passcode || passcode === firm.passcode;
  if (!isRight) return;
  if (!device.isIn && !personOf(firm, device)) device.person = undefined;
  // After the operator has reset a firm, its founder is whoever opens it first.
  if (isOpenTo(firm, device) && !firm.devices.some(({ isFounder }) => isFounder)) device.isFounder = true;
  Object.assign(device, { isIn: true, passcode: firm.passcodes });
}

export function logIn(firm: Firm, device: Device, person: Person | undefined, pin: string): void {
  if (!device.isIn || !person?.pin || pin !== person.pin) return;
  Object.assign(device, { person: person.id, pin });
  // An administrator may read the passcode, and needn't enter it too.
  if (person.role === 'admin') device.passcode = firm.passcodes;
}

/** Without a PIN: only for somebody who has none, and never out of an account that may do less. */
export function workAs(firm: Firm, device: Device, person: Person | undefined): void {
  if (!device.isIn || !person || person.pin || device.person === person.id) return;
  const isColleague = reaches(levelOf(firm, device), 'staff') && !reaches(person.role, 'manager');
  if (isColleague || isOpenTo(firm, device)) Object.assign(device, { person: person.id, pin: '' });
}

/** `before` is missing for a new person, `after` for one who is removed. */
export function mayEdit(firm: Firm, device: Device, before?: Person, after?: Person): boolean {
  const level = levelOf(firm, device);
  // Else the firm would be open to whoever has the code again.
  if (isKey(before) && !isKey(after) && firm.people.filter(isKey).length === 1) return false;
  if (level === 'admin')
    return (
      holdsKeys(firm, device) || !(isKey(after) || (before?.role === 'admin' && after?.role !== 'admin'))
    );
  if (!after || (before && before.role !== after.role)) return false;
  if (before && before.id === device.person && before.role === level) return true;
  return reaches(level, 'staff') && !before?.pin && !reaches(after.role, 'manager');
}

export function edit(firm: Firm, device: Device, before?: Person, after?: Person): boolean {
  if (!mayEdit(firm, device, before, after)) return false;
  // Whoever chooses a PIN has entered it.
  if (after && after.pin !== (before?.pin ?? '')) {
    if (!device.person && isKey(after) && !hasKey(firm)) device.person = after.id;
    if (device.person === after.id) device.pin = after.pin;
  }
  firm.people = [...firm.people.filter((person) => person !== before), ...(after ? [after] : [])];
  closeDevices(firm);
  return true;
}

export function setPasscode(firm: Firm, device: Device, passcode: string): void {
  if (!holdsKeys(firm, device)) return;
  changePasscode(firm, passcode);
  device.passcode = firm.passcodes;
  closeDevices(firm);
}

function changePasscode(firm: Firm, passcode: string): void {
  if (passcode && passcode !== firm.passcode) firm.passcodes++;
  firm.passcode = passcode;
}

/** The operator's way back for an owner who can't get in any more. */
export function reset(firm: Firm, passcode: string, forgetsPins: boolean): void {
  changePasscode(firm, passcode);
  if (forgetsPins) {
    for (const person of firm.people) if (isKey(person)) person.pin = '';
    for (const device of firm.devices) Object.assign(device, newDevice());
  }
  closeDevices(firm);
}

export const newDevice = (): Device => ({
  ...{ isIn: false, isFounder: false, byStaffLink: false, person: undefined, pin: '', passcode: 0 },
});
