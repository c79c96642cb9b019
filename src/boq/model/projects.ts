import { today } from '../../core/values/dates';
import type { BoqMaterial, BoqProject, BoqRates, BoqSection, SectionType } from './types';

export const DEFAULT_TITLE = '신규 건축·리모델링 공사';

export const projectTitle = ({ title }: Pick<BoqProject, 'title'>) => title?.trim() || DEFAULT_TITLE;

/** A deep copy of a plain record. */
export const clone = <T>(record: T): T => JSON.parse(JSON.stringify(record));

/** What the user has written: links and computed sums aside. */
export const writtenIn = ({ title, client, sections, rates }: BoqProject) =>
  JSON.stringify([
    title,
    client,
    rates,
    sections.map(({ name, items }) => [
      name,
      items.map(({ name, spec, unit, qty, matUnit, labUnit, expUnit }) => [
        ...[name, spec, unit, qty, matUnit, labUnit, expUnit],
      ]),
    ]),
  ]);

/** Whether nothing is lost when another bill takes its place. `opened` is what stood in it when it was opened. */
export function isKept(project: BoqProject, vault: readonly BoqProject[], opened = ''): boolean {
  if (!project.sections.some(({ items }) => items.length)) return true;
  const written = writtenIn(project);
  const saved = vault.find(({ id }) => id === project.id);
  return written === opened || (saved !== undefined && written === writtenIn(saved));
}

/** Per cent of the base that each line of the cost statement names. */
export const defaultRates = (): BoqRates => ({
  indirectLabor: 17.5,
  industrialAccident: 3.56,
  employmentIns: 1.01,
  healthIns: 3.595,
  healthInsFixed: false,
  healthInsFixedVal: 0,
  longTermCare: 13.14,
  longTermCareFixed: false,
  longTermCareFixedVal: 0,
  pension: 4.75,
  pensionFixed: false,
  pensionFixedVal: 0,
  occSafety: 3.11,
  occSafetyFixed: false,
  occSafetyFixedVal: 0,
  envPreserve: 0.3,
  retirement: 2.3,
  retirementFixed: false,
  retirementFixedVal: 0,
  asbestos: 0.006,
  wageClaim: 0.09,
  subcontractGuar: 0,
  equipGuar: 0.1,
  otherExp: 5,
  safetyPlanFixed: false,
  safetyPlanFixedVal: 0,
  generalAdmin: 8,
  profit: 15,
  vat: 10,
  roundDownThousand: false,
});

const SECTIONS: [code: string, name: string, secType: SectionType][] = [
  ['010101', '가설공사', 'normal'],
  ['010102', '철거공사', 'normal'],
  ['010103', '목공사 및 수장공사', 'normal'],
  ['010104', '금속·창호·유리공사', 'normal'],
  ['010105', '도장·부대공사', 'normal'],
  ['0102', '안전관리비', 'safety'],
  ['0103', '관급자재비', 'gov_mat'],
  ['0104', '건설폐기물처리비', 'waste'],
  ['0105', '작업부산물', 'byproduct'],
];

/** A row of the comparison table; a price that isn't named is 0. */
export const newMaterial = (
  fields: Pick<BoqMaterial, 'code' | 'name' | 'spec' | 'unit' | 'note' | 'kind'> & Partial<BoqMaterial>,
): BoqMaterial => ({
  id: `M_${Date.now().toString(36)}`,
  ...{ matPps: 0, matTrade: 0, matDist: 0, matInfo: 0, matSurvey: 0, matUnit: 0, labUnit: 0, expUnit: 0 },
  ...fields,
});

/** What the firm has filled in for its quotes. */
export interface FirmProfile {
  companyName?: string;
  address?: string;
  ceoName?: string;
  telFax?: string;
}

export function createBlankProject(title = '', firm: FirmProfile = {}): BoqProject {
  return {
    id: `np_${Date.now()}`,
    title,
    client: '',
    docType: '내역서',
    date: today(),
    companyName: firm.companyName || '',
    address: firm.address || '',
    ceoName: firm.ceoName || '',
    tel: firm.telFax || '',
    sections: SECTIONS.map(([code, name, secType]): BoqSection => ({ code, name, secType, items: [] })),
    rates: defaultRates(),
  };
}
