/** What the e-mail centre lists. Filter and search last until the page is reloaded. */

import { command } from '../core/command';
import { observable, pageValue } from '../core/observable';
import { state } from '../core/state';
import { cloud, refreshFromCloud } from '../core/sync';
import { showToast } from '../core/toast';
import type { EmailLog } from '../core/types';
import { holds } from '../core/user/desk';
import { getMailLog, isStatementMail } from '../mail/log';
import { visibleSubject } from './rules';

/**
 * The keys double as the MailFilter type and as the names that setEmailCenterFilter accepts.
 */
const FILTERS = {
  all: () => true,
  statement: isStatementMail,
  // Everything that isn't a statement counts here, so alerts, test mails and unknown types are
  // listed too.
  briefing: (mail: EmailLog) => !isStatementMail(mail),
  failed: (mail: EmailLog) => mail.status === 'failed',
};
export type MailFilter = keyof typeof FILTERS;

/** `search` is the text as typed. */
export const emailCenterView = observable({ filter: 'all' as MailFilter, search: '' });
holds([emailCenterView.keep]);

/**
 * A missing or unlisted name falls back to the whole list.
 */
export const setEmailCenterFilter = command('setEmailCenterFilter', (filter?: MailFilter) =>
  emailCenterView.patch({ filter: filter && filter in FILTERS ? filter : 'all' }),
);
export const setEmailCenterSearch = command('setEmailCenterSearch', (search?: string) =>
  emailCenterView.patch({ search: search ?? '' }),
);

/**
 * Cleaned when read, so the input keeps the text as typed: ' key_ST ' stays in the view and
 * searches for 'key_st'.
 */
const searchQuery = () => emailCenterView.get().search.trim().toLowerCase();

pageValue('_emailCenterFilterType', () => emailCenterView.get().filter, setEmailCenterFilter);
pageValue('_emailCenterSearchQuery', searchQuery, setEmailCenterSearch);

/**
 * The key is searched too, so 'key_st' finds a row keyed KEY_statement. The subject is matched as
 * visibleSubject returns it, not as stored.
 */
const searchTextOf = (mail: EmailLog) =>
  [mail.recipient_name, mail.recipient_email, visibleSubject(mail), mail.dedupe_key].join(' ').toLowerCase();

export function listedMails(): EmailLog[] {
  const passes = FILTERS[emailCenterView.get().filter];
  const query = searchQuery();
  return getMailLog().filter((mail) => passes(mail) && (!query || searchTextOf(mail).includes(query)));
}

/** The ordinary reload: it merges by id, so rows that the cloud hasn't taken yet stay. */
export const refreshEmailLogsFromCloud = command('refreshEmailLogsFromCloud', async (isSilent = false) => {
  // Without a scoped cloud no reload is tried and the toast warns; the caller gets the rows in the
  // state either way.
  const isRefreshed = cloud.scoped !== null && (await refreshFromCloud());
  if (!isSilent) {
    if (isRefreshed) showToast(`🔄 메일 발송 내역 최신화 완료 (총 ${state.emailLogs.length}건)`, 'success');
    else showToast('메일 내역 새로고침 오류: 클라우드에 연결되어 있지 않습니다.', 'warn');
  }
  return state.emailLogs;
});
