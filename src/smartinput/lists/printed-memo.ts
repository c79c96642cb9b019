/** A quote's memo is printed for the customer, and a copied table that no row was made of may hold costs and suppliers. */
import { saysUnread } from '../../books/quotes/talk';
import { speaksOfCosts } from '../../books/tables/headings';
import { confirmAction } from '../../ui';

const PRINTED = '메모는 고객이 받는 견적서에 인쇄됩니다. 원가나 매입처가 없는지 확인해 주세요.';

export async function mayEnterMemo(text: string): Promise<boolean> {
  const unread = saysUnread(text);
  if (!text.includes('\t') && !unread && !speaksOfCosts(text)) return true;
  return confirmAction({
    title: '복사한 글을 메모에 넣을까요?',
    text: [unread, PRINTED].filter(Boolean).join('\n\n'),
    confirmLabel: '메모에 넣기',
  });
}
