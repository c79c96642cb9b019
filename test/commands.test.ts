/** Whoever calls the page's commands from outside knows what they take and answer by the names that stand here. */
import { expect, test } from 'vitest';
import { aClient, anEvent } from './fixtures';
import { openPage } from './page';

/**
 * Stands both in the stored client and in the expected directory entry, so these three must come
 * back under the same names.
 */
const card = { manager_name: '김하늘', biz_number: '123-45-67891', work_folder: 'D:/하늘카페' };
const client = aClient({
  ...card,
  contact_phone: '031-222-3333',
  email: 'sky@example.com || 음식점',
  location: '수원시 팔달구',
});
const request = {
  client: '온누리약국',
  contactPerson: '박약사',
  clientBizNo: '214-87-30519',
  clientEmail: 'pharmacy@example.com || 소매',
  clientBizType: '소매/의약품',
  total: 110_000,
};
/**
 * The brackets around the address demand that it fills its element alone, without the "|| 소매" that
 * follows it in the request. The trade must be the one from clientBizType.
 */
const paper = [request.client, '박약사', '214-87-30519', '>pharmacy@example.com<', '소매/의약품'];

/**
 * Each call is source text that runs inside the page, so values from here are written into it as
 * JSON. The last one answers with the texts that the paper lacks: an empty list means all were
 * found, and a failure names the missing ones.
 */
const CALLS: [call: string, answer: unknown][] = [
  ["getClientDirectoryMap().get('하늘카페')", expect.objectContaining({ ...card, biz_type: '음식점' })],
  [
    "getPartyMasterConfig('하늘카페')",
    expect.objectContaining({ bizNo: '123-45-67891', address: '수원시 팔달구', phone1: '031-222-3333' }),
  ],
  ["resolvePreferredQuoteVatModeForClient('', { clientBizNo: '214-87-30519' })", 'exclusive'],
  [
    `renderPrintableQuoteWindow(${JSON.stringify(request)}).then(() =>
      ${JSON.stringify(paper)}.filter((text) => !_currentInAppViewerHtml.includes(text)))`,
    [],
  ],
];

test('commands take and answer the names that callers know', async () => {
  const page = await openPage({ clients: [client], events: [anEvent({ client_name: '하늘카페' })] });
  // The calls share one page and run in turn, so what one leaves behind is there for the next.
  for (const [call, answer] of CALLS) expect(await page.evaluate(call), call).toEqual(answer);
});
