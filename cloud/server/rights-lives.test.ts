/**
 * Random lives of a firm with ten devices. After each step every device tries, by requests of its own, what a person may
 * do there, and the model says what must come of it.
 *
 * `LIVES=10 LIFE_STEPS=1000 npm test -- --fast rights-lives` lives longer, `LIFE_SEED=7` repeats one life. Of one that
 * differs, the steps are told without which it wouldn't.
 */
import crypto from 'node:crypto';
import type { Transaction } from '@electric-sql/pglite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { randomOf } from '../../test/random.ts';
import { become, type Caller, type Database, openDatabase } from './database.ts';
import * as rule from './rights-model.ts';

const STEPS = Number(process.env['LIFE_STEPS'] ?? 60);
const FIRST = Number(process.env['LIFE_SEED'] ?? 1);
/**
 * Without settings lives 1 and 2 are lived, 60 steps each. With LIFE_SEED=7 only life 7 is,
 * whatever LIVES says.
 */
const LIVES = process.env['LIFE_SEED'] ? 1 : Number(process.env['LIVES'] ?? 2);
/**
 * Steps act through these ten places only. A device that is lost moves to a place behind them and
 * is from then on just watched by compare.
 */
const DEVICES = 10;

/**
 * Shared by all lives, also by the repeats in shorten; the random code of each firm keeps them
 * apart.
 */
let db: Database;
beforeAll(async () => {
  // The function tries runs a deed in a block that ends with an exception either way. That undoes
  // the deed, while the number of rows stays in its variable. An update that finds one row gives
  // true; one whose row is hidden finds 0 and gives false, as does a refusal, which leaves rows at
  // its first 0. Other errors go up and end the life.
  db = await openDatabase(undefined);
  await db.asServer((tx) =>
    // Whether the caller may do it; nothing of it stays. A row rule that hides the row refuses as well.
    tx.exec(`
      create function public.tries(device jsonb, deed text) returns boolean language plpgsql as $$
      declare
        rows integer := 0;
      begin
        perform set_config('request.jwt.claims', device::text, true);
        begin
          execute deed;
          get diagnostics rows = row_count;
          raise exception using errcode = 'TRIED';
        exception when insufficient_privilege or sqlstate 'TRIED' then
          return rows > 0;
        end;
      end $$`),
  );
});
afterAll(() => db.close());

const quoted = (text: string | undefined) => (text === undefined ? 'null' : `'${text}'`);

/** What each device tries, and what the model says to it. */
function deedsIn(code: string, ids: Record<'job' | 'ownersNote' | 'ownersMessage', string>) {
  const day = `'2026-12-01'`;
  const asLevel =
    (least: rule.Level) =>
    (firm: rule.Firm, device: rule.Device): boolean =>
      rule.reaches(rule.levelOf(firm, device), least);
  // A row that the device may not change need not raise an error here: the update finds 0 rows,
  // and tries calls that a no.
  const change = (table: string, id: string, fields: string) =>
    `update public.${table} set ${fields} where workspace_id = '${code}' and id = '${id}'`;
  const file = (name: string) =>
    `insert into storage.objects (bucket_id, name, version, metadata)
     values ('cal-attachments', 'velmar/${code}/${name}', gen_random_uuid(), '{}')`;
  const send = (extension: string) =>
    `insert into realtime.messages (topic, extension) values ('tq-realtime-${code}', '${extension}')`;
  // Each name has the statement for a device and the law of the model. What is allowed must touch
  // or return at least one row, since tries counts rows. So the push drops an answer of '[]' and
  // reading the password drops null; otherwise both would count as done.
  const deeds: Record<
    string,
    [deed: (device: rule.Device) => string, law: (firm: rule.Firm, device: rule.Device) => boolean]
  > = {
    'read jobs': [() => `select from public.tq_events where workspace_id = '${code}'`, asLevel('guest')],
    'change a price': [() => change('tq_events', ids.job, 'amount = 1'), asLevel('staff')],
    'push a price': [
      () =>
        `select from public.push_rows('tq_events', jsonb_build_array(jsonb_build_object('stands_on', '2026-01-01Z', 'row',
         jsonb_build_object('workspace_id', '${code}', 'id', '${ids.job}', 'amount', 1)))) taken where taken <> '[]'`,
      asLevel('staff'),
    ],
    'add a private event': [
      ({ person }) =>
        `insert into public.tq_events (workspace_id, title, start_date, end_date, scope, owner_id)
         values ('${code}', '병원', ${day}, ${day}, 'personal', ${quoted(person)})`,
      asLevel('viewer'),
    ],
    'write a note': [
      ({ person }) =>
        `insert into public.tq_memos (workspace_id, scope, owner_id) values ('${code}', 'dm', ${quoted(person)})`,
      asLevel('viewer'),
    ],
    'change another’s post-it': [
      () => change('tq_memos', ids.ownersNote, `content = '가짜'`),
      asLevel('staff'),
    ],
    'delete another’s message': [
      () => `delete from public.tq_memos where workspace_id = '${code}' and id = '${ids.ownersMessage}'`,
      asLevel('staff'),
    ],
    'add a client': [
      () => `insert into public.tq_clients (workspace_id, client_name) values ('${code}', '하늘카페')`,
      asLevel('staff'),
    ],
    'change the bank account': [
      () => `insert into public.tq_memos (workspace_id, scope) values ('${code}', 'supplier_cfg')`,
      asLevel('manager'),
    ],
    'read backups': [() => `select from public.tq_backups where workspace_id = '${code}'`, asLevel('admin')],
    'enter a manager': [
      () => `insert into public.tq_users (workspace_id, name, role) values ('${code}', '경리', 'manager')`,
      asLevel('admin'),
    ],
    'read the password': [
      () => `select from public.workspace_passcode('${code}') passcode where passcode is not null`,
      rule.readsPasscode,
    ],
    'set the password': [() => `select public.set_workspace_passcode('${code}', 'x')`, rule.holdsKeys],
    'add a photo': [() => file('new.png'), asLevel('viewer')],
    'remove another’s photo': [
      () => `delete from storage.objects where name = 'velmar/${code}/old.png'`,
      asLevel('staff'),
    ],
    'send a price over the channel': [() => send('broadcast'), asLevel('staff')],
    'be seen': [() => send('presence'), asLevel('guest')],
  };
  return { deeds: Object.entries(deeds), file: file('old.png') };
}

type Answer = Record<string, unknown>;

interface Step {
  name: string;
  at: number;
  /** What it draws, whatever came before. */
  seed: number;
}

/** Tells how the database differs from the model, and after how many steps. */
async function live(steps: readonly Step[]): Promise<{ difference: string; after: number } | undefined> {
  // Replaced at the start of each step. The steps and pick read the variable anew and so draw from
  // the seed of that step, which lets shorten leave out others without changing its draws.
  let random = randomOf(0);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const code = `firm-${crypto.randomUUID()}`;
  const callers = Array.from({ length: DEVICES }, (): Caller => {
    const sub = crypto.randomUUID();
    return { role: 'authenticated', claims: { sub, role: 'authenticated' } };
  });
  // callers and firm.devices run in parallel: place 3 in both is the same device, so a step that
  // moves one list must move the other.
  const firm: rule.Firm = { passcode: '', passcodes: 0, people: [], devices: callers.map(rule.newDevice) };
  const [job, ownersNote, ownersMessage, nobody] = Array.from({ length: 4 }, () => crypto.randomUUID());
  const ids = { job: job!, ownersNote: ownersNote!, ownersMessage: ownersMessage! };
  const { deeds, file } = deedsIn(code, ids);
  // Counting makes each new password and PIN differ from the earlier ones and from the fixed tries
  // 'old' and 'wrong'.
  let secrets = 0;
  const newSecret = () => `secret ${++secrets}`;

  const ask = async (at: number, statement: string, values: unknown[] = []): Promise<Answer> => {
    const { rows } = await db.asCaller(callers[at]!, (tx) => tx.query<Answer>(statement, values));
    return rows[0] ?? {};
  };
  /** Whether the database takes the change of a person. */
  const tryEdit = (at: number, statement: string, values: unknown[]) =>
    ask(at, `with done as (${statement} returning 1) select count(*) from done`, values).then(
      ({ count }) => Number(count) > 0,
      (error) => {
        // Two kinds of refusal meet here: a rule that hides the row gives a count of 0, one that
        // forbids the new row raises 42501. Any other error is no answer and ends the life.
        if (error.code === '42501') return false;
        throw error;
      },
    );

  // Nothing is compared here. If the database lets somebody in whom the model keeps out, or the
  // reverse, the deeds in compare show it.
  const enter = (at: number, passcode: string, byStaffLink: boolean) => {
    rule.open(firm, firm.devices[at]!, passcode, byStaffLink);
    return ask(at, 'select public.open_workspace($1, $2, as_staff => $3)', [code, passcode, byStaffLink]);
  };
  // Both sides given mean an update, only after an insert, only before a delete. The model is
  // asked first, and the database must give the same answer.
  const edit = async (at: number, before: rule.Person | undefined, after: rule.Person | undefined) => {
    const isTaken = rule.edit(firm, firm.devices[at]!, before, after);
    const [statement, person] = after
      ? before
        ? ['update public.tq_users set role = $3, pin_code = $4 where workspace_id = $1 and id = $2', after]
        : [
            `insert into public.tq_users (workspace_id, id, role, pin_code, name) values ($1, $2, $3, $4, 'x')`,
            after,
          ]
      : ['delete from public.tq_users where workspace_id = $1 and id = $2', before!];
    // The delete has only $1 and $2, and PostgreSQL refuses more values than a statement has
    // places, so role and PIN go along only when there is an after.
    const values = [code, person.id, ...(after ? [after.role, after.pin] : [])];
    const took = await tryEdit(at, statement, values);
    if (took !== isTaken) throw new Error(`this change of people was ${took ? 'taken' : 'refused'}`);
  };

  // The names must be those in STEP_NAMES, because live looks a step up by its name. What a step
  // does to the database it must do to the model as well, or compare finds a difference.
  const takes: Record<string, (at: number) => Promise<unknown>> = {
    'enter with the password': (at) => enter(at, firm.passcode, false),
    'enter with an old password': (at) => enter(at, 'old', false),
    'enter by staff link': (at) => enter(at, firm.passcode, true),
    async 'log in'(at) {
      const person = pick(firm.people);
      // The right PIN in three of four cases; when random(4) gives 0 it is the wrong one.
      const pin = random(4) ? person?.pin : 'wrong';
      rule.logIn(firm, firm.devices[at]!, person, pin ?? '');
      if (firm.devices[at]!.isIn)
        await ask(at, 'select public.log_in($1, $2, $3)', [code, person?.id ?? nobody, pin]);
      rule.closeDevices(firm);
    },
    async 'enter the PIN of an admin link'(at) {
      const admin = firm.people.find(({ role, pin }) => role === 'admin' && pin);
      rule.logIn(firm, firm.devices[at]!, admin, admin?.pin ?? '');
      if (firm.devices[at]!.isIn) await ask(at, 'select public.claim_ownership($1, $2)', [code, admin?.pin]);
      rule.closeDevices(firm);
    },
    async 'work as another'(at) {
      const person = pick(firm.people);
      rule.workAs(firm, firm.devices[at]!, person);
      await ask(at, 'select public.work_as($1, $2)', [code, person?.id ?? nobody]);
      rule.closeDevices(firm);
    },
    async 'log out'(at) {
      firm.devices[at]!.pin = '';
      await ask(at, 'select public.log_out($1)', [code]);
      rule.closeDevices(firm);
    },
    async leave(at) {
      Object.assign(firm.devices[at]!, { isIn: false, pin: '' });
      await ask(at, 'select public.leave_workspace($1)', [code]);
    },
    'enter somebody': (at) =>
      edit(at, undefined, {
        id: crypto.randomUUID(),
        role: pick(['admin', 'manager', 'staff', 'viewer']),
        pin: random(2) ? newSecret() : '',
      }),
    async 'set a PIN'(at) {
      const person = pick(firm.people);
      if (person) await edit(at, person, { ...person, pin: newSecret() });
    },
    async 'set the own PIN'(at) {
      const person = firm.people.find(({ id }) => id === firm.devices[at]!.person);
      if (person) await edit(at, person, { ...person, pin: newSecret() });
    },
    async 'clear a PIN'(at) {
      const person = pick(firm.people);
      if (person) await edit(at, person, { ...person, pin: '' });
    },
    async 'change a role'(at) {
      const person = pick(firm.people);
      if (person) await edit(at, person, { ...person, role: pick(['admin', 'manager', 'staff', 'viewer']) });
    },
    async remove(at) {
      const person = pick(firm.people);
      if (person) await edit(at, person, undefined);
    },
    async 'set a new password'(at) {
      const passcode = random(5) ? newSecret() : '';
      // Asked before setPasscode, since the right to do it is judged by the firm as it was before
      // the change.
      const isTaken = rule.holdsKeys(firm, firm.devices[at]!);
      rule.setPasscode(firm, firm.devices[at]!, passcode);
      const took = await ask(at, 'select public.set_workspace_passcode($1, $2)', [code, passcode]).then(
        () => true,
        (error) => error.code !== '42501',
      );
      if (took !== isTaken) throw new Error(`the new password was ${took ? 'taken' : 'refused'}`);
    },
    // Whoever finds the device goes on trying.
    async 'be lost'(at) {
      // The old caller moves to the end of both lists and a new device takes its place. If device
      // 3 is the first to be lost, it lives on as device 10 with whatever rights it had, and 3 is
      // a new one.
      callers.push(callers[at]!);
      firm.devices.push(firm.devices[at]!);
      callers[at] = { role: 'authenticated', claims: { sub: crypto.randomUUID(), role: 'authenticated' } };
      firm.devices[at] = rule.newDevice();
    },
    async 'ask the operator'() {
      if (random(4)) return;
      const [passcode, forgetsPins] = [newSecret(), random(2) === 0];
      rule.reset(firm, passcode, forgetsPins);
      await db.asServer((tx) =>
        tx.query('select public.reset_access($1, $2, $3)', [code, passcode, forgetsPins]),
      );
    },
  };

  const compare = async () => {
    // The ten places try all deeds, a lost device only while it is in. The laws are asked now, of
    // the firm as the step has left it.
    const tries = firm.devices.flatMap((device, at) =>
      at < DEVICES || device.isIn
        ? deeds.map(([name, [deed, law]]) => ({
            at,
            device,
            name,
            deed: deed(device),
            may: law(firm, device),
          }))
        : [],
    );
    const done = await db.asServer(async (tx: Transaction) => {
      // Called once, for the role and the topic, which are the same for all callers here; tries
      // then sets the claims of each device by itself.
      await become(tx, callers[0]!, { 'realtime.topic': `tq-realtime-${code}` });
      // Ordered by the place in the arrays, so that done[i] belongs to tries[i]. Seventeen deeds
      // for ten devices make at least 170 tries, sent as one query.
      const { rows } = await tx.query<{ done: boolean }>(
        `select public.tries(device, deed) as done
         from unnest($1::jsonb[], $2::text[]) with ordinality as t (device, deed, n) order by n`,
        [tries.map(({ at }) => JSON.stringify(callers[at]!.claims)), tries.map(({ deed }) => deed)],
      );
      await tx.rollback();
      return rows.map((row) => row.done);
    });
    const wrong = tries.flatMap(({ at, device, name, may }, i) =>
      done[i] === may
        ? []
        : [`device ${at} (${rule.levelOf(firm, device)}) ${may ? 'can’t' : 'can'} ${name}`],
    );
    if (wrong.length) throw new Error(wrong.join('\n'));
  };

  // The firm is founded on device 0, and has a job, a note, a message and a photo of the owner's.
  await ask(0, 'select public.open_workspace($1, may_create => true)', [code]);
  rule.open(firm, firm.devices[0]!, '', false);
  await db.asServer(async (tx) => {
    // An id that none of the people has, so that the note and the message are another's for every
    // device.
    const owner = crypto.randomUUID();
    // The updated_at given here is the moment that 'push a price' names as stands_on; the two must
    // be changed together.
    await tx.query(
      `insert into public.tq_events (workspace_id, id, title, start_date, end_date, updated_at)
       values ($1, $2, '시공', '2026-12-01', '2026-12-01', '2026-01-01Z')`,
      [code, job],
    );
    await tx.query(
      `insert into public.tq_memos (workspace_id, id, scope, owner_id) values ($1, $2, 'work', $4), ($1, $3, 'dm', $4)`,
      [code, ownersNote, ownersMessage, owner],
    );
    await tx.query(`insert into public.tq_backups (workspace_id) values ($1)`, [code]);
    await tx.exec(file);
  });
  for (const [i, { name, at, seed }] of steps.entries()) {
    random = randomOf(seed);
    try {
      await takes[name]!(at);
      // What a step has left in this table goes, so that it doesn't bear on the steps after it.
      await db.asServer((tx) => tx.query('delete from private.tries'));
      await compare();
    } catch (error) {
      // Counts the differing step as well: at index 4 it gives 5, and slice(0, 5) in shorten keeps
      // that step.
      return { difference: (error as Error).message, after: i + 1 };
    }
  }
  return undefined;
}

/**
 * Twenty entries, drawn evenly. A name that stands here twice comes twice as often, so entering
 * with the password has a chance of 2 in 20.
 */
const STEP_NAMES = [
  ...[
    'enter with the password',
    'enter with the password',
    'enter with an old password',
    'enter by staff link',
  ],
  ...[
    'log in',
    'log in',
    'enter the PIN of an admin link',
    'work as another',
    'work as another',
    'log out',
    'leave',
  ],
  ...['enter somebody', 'set a PIN', 'set the own PIN', 'clear a PIN', 'change a role', 'remove'],
  ...['set a new password', 'be lost', 'ask the operator'],
];

/** Leaves out what it differs without. */
async function shorten(steps: readonly Step[]): Promise<string> {
  let found = await live(steps);
  let shortest = steps.slice(0, found?.after);
  // Leaves out ever smaller blocks: a list of 40 steps is tried without 20 at a time, then 10, 5,
  // 2 and 1.
  for (let size = shortest.length >> 1; size > 0; size >>= 1) {
    for (let from = 0; from < shortest.length; ) {
      const fewer = [...shortest.slice(0, from), ...shortest.slice(from + size)];
      const other = await live(fewer);
      // Any difference counts, not just the one found first. The list is cut after it and from
      // stays where it is, because the next block has moved up to that place; only a block that is
      // needed is stepped over.
      if (other) {
        found = other;
        shortest = fewer.slice(0, other.after);
      } else from += size;
    }
  }
  return [...shortest.map(({ name, at }) => `device ${at}: ${name}`), found?.difference].join('\n');
}

test.each(Array.from({ length: LIVES }, (_, i) => FIRST + i))(
  'life %i of a firm',
  async (seed) => {
    // The number of a life gives the same steps again. Name, place and seed are drawn in this
    // order, and another order or a changed STEP_NAMES would give that number another life.
    const random = randomOf(seed);
    const steps = Array.from({ length: STEPS }, () => ({
      name: STEP_NAMES[random(STEP_NAMES.length)]!,
      at: random(DEVICES),
      seed: random(2 ** 32),
    }));
    if (await live(steps)) expect.fail(await shorten(steps));
  },
  3_600_000,
);
