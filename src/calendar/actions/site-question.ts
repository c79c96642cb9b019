/** For whose job something was bought: a cost without its site would leave that job's profit too high. */
import { areCarriedOver } from '../../books/documents/carry-over';
import { withSite } from '../../books/party/rename';
import { getLedgerData, ledgerSideOf } from '../../books/rules/classify';
import { hasSite, sitesNamedIn, sitesOfReturned } from '../../books/site-costs';
import { commitRows, findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { inBrackets } from '../../core/values/text';
import { askWhichWay } from '../../ui';

interface Purchase {
  /** The supplier. */
  party: string;
  items: string;
  /** The field 연결 현장. */
  memo: string;
  date: string;
}

const MOST_OFFERED = 4;

/** The text for the field 연결 현장; nothing when the user goes back. Asks where several may be meant. */
export async function siteOfPurchase({ party, items, memo, date }: Purchase): Promise<string | undefined> {
  const text = memo || items;
  if (areCarriedOver([text])) return memo;
  const { sites, isOpen } = sitesNamedIn(text, party, date);
  if (!sites[0]) return memo;
  if (!isOpen) return memo || sites[0];
  const site = await askWhichWay({
    title: '어느 현장에 쓴 것인가요?',
    text: `${inBrackets(text)}(으)로는 누구의 현장인지 알 수 없습니다. 고르면 그 현장의 순수익에서 뺍니다.`,
    choices: [
      ...sites.slice(0, MOST_OFFERED).map((name) => ({ value: name, label: name })),
      { value: '', label: '현장 없음' },
    ],
    isEven: true,
  });
  if (!site) return site === undefined ? undefined : memo;
  return memo && !site.includes(memo) ? `${site} ${memo}` : site;
}

/** The same for goods that go back: their price is taken off where they had been bought for. */
export async function siteOfReturn(
  { party, memo, date }: Purchase,
  sum: number,
): Promise<string | undefined> {
  if (sitesNamedIn(memo, party, date).sites[0]) return memo;
  const [first = '', ...others] = sitesOfReturned(party, memo, sum, date);
  const site = others[0]
    ? await askWhichWay({
        title: '어느 현장에서 남은 물건인가요?',
        text: `[${party}]에서 여러 현장의 물건을 샀습니다. 고르면 그 현장에 쓴 돈에서 뺍니다.`,
        choices: [first, ...others].map((name) => ({ value: name, label: name || '현장 없음' })),
        isEven: true,
      })
    : first;
  return site ? `${site} ${memo}`.trim() : site === '' ? memo : undefined;
}

/** Call it once a purchase is booked by a form that hasn't asked before: "김영희 타일", where two customers are called so. */
export async function askForSite({ id }: CalendarEvent): Promise<void> {
  const booked = findRow('cal_events', id);
  if (!booked || ledgerSideOf(booked) !== 'purchase' || hasSite(booked)) return;
  const { projectMemo: memo = '' } = getLedgerData(booked);
  const { client_name: party, title: items, start_date: date } = booked;
  const site = await siteOfPurchase({ party: party ?? '', items, memo, date });
  const present = findRow('cal_events', id);
  if (site && site !== memo && present)
    await commitRows({ cal_events: [withSite(present, site)] }, { audit: present.title });
}
