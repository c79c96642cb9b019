/** The maker's announcement of a new version or feature. */

import { command } from '../core/command';
import { readLocal, writeLocal } from '../core/device/local-storage';
import { closeModal, observable, showModal } from '../ui';
import { EDITION, followMaker, isForThisEdition, makerCloud, newRowOf, sharedRead } from './maker';
import { untilNobodyTypes } from './while-typing';

export interface UpdateNoticeConfig {
  enabled: boolean;
  body: string;
  title?: string;
  version?: string;
  notice_id?: string;
  updated_at?: string;
  mode?: string;
}

/**
 * The key holds the identity of one notice, the last that was confirmed, and so confirming another
 * replaces it.
 */
const CONFIRMED = `app_upd_popup_dismissed_${EDITION}`;
const NOTICE_TYPE = 'app_update_popup_config';
export const UPDATE_NOTICE = 'app-update-notice-modal';

export const updateNotice = observable<UpdateNoticeConfig | undefined>(undefined);

const identityOf = ({ notice_id, updated_at, version }: UpdateNoticeConfig) =>
  String(notice_id || updated_at || version || '');

/**
 * Object() turns null or undefined into an empty object, so a record without content is refused
 * here instead of throwing.
 */
const isActive = (config: unknown): config is UpdateNoticeConfig => {
  const { enabled, body } = Object(config);
  return Boolean(enabled) && typeof body === 'string' && body !== '';
};

/** Of the edition's notice and the one for all editions, the later one. */
const latestNotice = (configs: readonly unknown[]): UpdateNoticeConfig | undefined =>
  configs
    .filter(isActive)
    .sort((a, b) => {
      // The times are compared as text, which suits ISO dates, and a missing one counts as the
      // oldest. Equal ones keep their incoming order, newest row first when they come from
      // fetchNotice.
      const [first, second] = [String(a.updated_at ?? ''), String(b.updated_at ?? '')];
      return first < second ? 1 : first > second ? -1 : 0;
    })
    .at(0);

/**
 * A notice without any identity can't be remembered as confirmed, so it is due each time.
 */
const isDue = (notice: UpdateNoticeConfig, confirmed: string | null) =>
  notice.mode === 'always' || !identityOf(notice) || identityOf(notice) !== confirmed;

/** The notice that was shown last, or would have been if it weren't confirmed. */
let latest = '';

async function show(notice: UpdateNoticeConfig | undefined): Promise<void> {
  if (!notice) return;
  const shown = JSON.stringify(notice);
  // This is set before the wait, so that a later call can replace this one while somebody is still
  // typing. Of two notices that arrive during a form, the first then finds another text in latest
  // and gives up.
  latest = shown;
  await untilNobodyTypes();
  if (shown !== latest || !isDue(notice, readLocal(CONFIRMED))) return;
  updateNotice.set(notice);
  showModal(UPDATE_NOTICE);
}

export function confirmUpdateNotice(notice: UpdateNoticeConfig): void {
  if (identityOf(notice)) writeLocal(CONFIRMED, identityOf(notice));
  closeModal(UPDATE_NOTICE);
}

/** A notice that is meant to come back at every start isn't confirmed by closing it. */
export function closeUpdateNotice(notice: UpdateNoticeConfig): void {
  if (notice.mode === 'always') closeModal(UPDATE_NOTICE);
  else confirmUpdateNotice(notice);
}

async function fetchNotice(): Promise<UpdateNoticeConfig | undefined> {
  // Without a cloud the query is undefined, and the empty object leads to no notice instead of an
  // error.
  const { data } =
    (await makerCloud()
      ?.from('tq_audit_logs')
      .select('target_id, after_data, created_at')
      .eq('target_type', NOTICE_TYPE)
      .in('target_id', [EDITION, 'all'])
      .order('created_at', { ascending: false })
      .limit(4)) ?? {};
  return latestNotice(data?.map(({ after_data }) => after_data) ?? []);
}

command('checkRemoteUpdateNoticePopup', async () => show(await fetchNotice()));

/** A notice that was closed without being confirmed stays closed until the next start. */
const showNewNotice = sharedRead(async () => {
  const notice = await fetchNotice();
  // The same notice read again has the same text and is passed over, even if it was closed
  // unconfirmed. The command above skips this comparison and can bring it back.
  if (JSON.stringify(notice) !== latest) void show(notice);
});

export function startUpdateNotice(): void {
  void showNewNotice();
  const filter = `target_type=eq.${NOTICE_TYPE}`;
  followMaker(
    `app_upd_popup_${EDITION}`,
    (channel) =>
      channel.on(
        'postgres_changes',
        { event: '*', schema: 'public', table: 'tq_audit_logs', filter },
        (change) => {
          const row = newRowOf(change);
          // The list of one sends the row through the same check as a fetched one: a notice that
          // is switched off or has no body becomes undefined, and show ignores it.
          if (row && isForThisEdition(row['target_id'])) void show(latestNotice([row['after_data']]));
        },
      ),
    showNewNotice,
  );
}
