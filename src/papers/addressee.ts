/** Whom a paper is for. */

import { isNoParty } from '../books/party/vendors';
import { showToast } from '../core/toast';
import type { CalendarEvent } from '../core/types';
import { chooseAction, withPresentAnswers } from '../ui';

const clientOf = ({ client_name }: CalendarEvent) => client_name?.trim() ?? '';

async function chooseAddressee(rows: readonly CalendarEvent[], paper: string): Promise<string | undefined> {
  const clients = [...new Set(rows.map(clientOf))].filter((name) => !isNoParty(name));
  if (clients.length > 1) {
    const text = '거래처마다 따로 발행합니다. 받을 거래처를 선택해 주세요.';
    return (await chooseAction({ title: `${paper} 발행`, text, options: clients })) ?? undefined;
  }
  if (!clients.length)
    showToast('🏢 거래처가 입력된 내역이 없습니다. 일정에 거래처를 먼저 입력해 주세요.', 'warn');
  return clients[0];
}

/**
 * A customer's paper holds that customer's rows alone, as they are once he is chosen. Where the rows are those of several,
 * asks whose it is to be, unless one is `shown`. Undefined when there is nobody, or the user has cancelled.
 */
export const rowsOfAddressee = (readRows: () => readonly CalendarEvent[], paper: string, shown = '') =>
  withPresentAnswers(async () => {
    const rows = readRows();
    const client = shown || (await chooseAddressee(rows, paper));
    return client ? { client, rows: rows.filter((row) => clientOf(row) === client) } : undefined;
  });
