/**
 * The groups under which a quote looks for past prices: those of the learner with a few more words, and without regard
 * for a stored group, so that one that a model has named doesn't hide a crane.
 */
import {
  EQUIPMENT,
  firstMatch,
  ITEM_RULES,
  LABOUR,
  OTHER_ITEMS,
  SUBCONTRACT_RULES,
} from '../database/categories';

export { EQUIPMENT, LABOUR, OTHER_ITEMS };

const MORE_WORDS = {
  '화면교체/천갈이': /백라이트\s*교체/,
  '실사출력/메뉴판': /유리창/,
  'LED간판/채널': /메인간판/,
  '아크릴박스/큐브/모금함': /함\w/,
  '아크릴포켓/표찰/명패': /열쇠/,
};

export const inferQuoteCategory = (name: string) =>
  firstMatch(ITEM_RULES, name.trim(), OTHER_ITEMS, MORE_WORDS);

export const OTHER_ACRYLIC = '기타아크릴가공';

export const inferSubcontractCategory = (text: string) =>
  firstMatch(SUBCONTRACT_RULES, text, OTHER_ACRYLIC, MORE_WORDS);

const ACRYLIC_TRIGGER_RE =
  /아크릴|포맥스|포매스|포맷스|폼보드|다보|현판|스카시|광확산|피씨|pc\s*재단|큐브|모금함|포켓|표찰|명패|등신대|피켓|핏켓|칸막이|밀러|절곡|레이저|레이져/i;

/** Whether it is work that sign shops give to a workshop. */
export const isAcrylicSubcontractRelated = (text: string) => ACRYLIC_TRIGGER_RE.test(text);
