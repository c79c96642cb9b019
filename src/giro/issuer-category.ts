/** What kind of bill an issuer sends: the kind of its last one here, or what its name says. */

import { _getCachedGiroBills } from '../books/documents/giro-bill';
import type { GiroCategory } from '../books/documents/giro-categories';
import type { Draft } from '../ui/forms/draft';

const NAMES: readonly [GiroCategory, RegExp][] = [
  ['highway_toll', /도로공사|고속도로|하이패스/],
  ['fine_penalty', /경찰/],
  ['tax_national_local', /세무서|국세청|세무과/],
  ['health_insurance', /건강보험|국민연금|근로복지공단|고용보험|산재보험/],
  ['utility_power_gas', /한국전력|한전|도시가스|수도/],
  ['telecom_rental', /(?<![a-z])KT(?![a-z])|텔레콤|브로드밴드|유플러스|통신|렌탈|코웨이|청호나이스/i],
  ['dues_maint', /관리단|관리사무소|관리비|협회|조합/],
];

/** A district office sends taxes, fines and water bills: only the bill itself tells which. */
const BILLS: readonly [GiroCategory, RegExp][] = [
  ['fine_penalty', /과태료|범칙금/],
  ['tax_national_local', /(?:자동차|재산|주민|취득|면허|지방|소득|법인|원천|부가(?:가치)?)세/],
  ['utility_power_gas', /(?:수도|전기|가스)\s?(?:요금|세)/],
];

const categoryIn = (text: string, words: readonly [GiroCategory, RegExp][]) =>
  words.find(([, pattern]) => pattern.test(text))?.[0];

function categoryOfBill(typed: string, memo: string): GiroCategory | undefined {
  const name = typed.trim();
  const usual = categoryIn(name, NAMES);
  const told = usual ? undefined : categoryIn(memo, BILLS);
  if (told) return told;
  const [last] = _getCachedGiroBills()
    .filter(({ issuerName }) => name && issuerName === name)
    .sort((a, b) => b.dueDate.localeCompare(a.dueDate));
  return last?.giroCategory ?? usual;
}

/**
 * Has a form's category follow its issuer, and what the bill is for, until the user chooses one. `opening` set what the
 * form was opened for.
 */
export function followIssuer<T extends object>(
  draft: Draft<T>,
  issuer: keyof T,
  category: keyof T,
  memo?: keyof T,
): void {
  draft.on(({ keys, origin }) => {
    if (origin === 'initial' || !(keys.includes(issuer) || (memo && keys.includes(memo)))) return;
    const form = draft.get();
    const known = categoryOfBill(String(form[issuer]), memo ? String(form[memo]) : '');
    const value = { [category]: known ?? 'other_giro' } as Partial<T>;
    draft.autofill('issuer', value, known ? ['initial', 'opening'] : ['initial']);
  });
}
