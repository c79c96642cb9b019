import { financeCommands, requireFinance } from '../../core/user/rights';

const PURPOSE = '견적서·거래명세서 통합 발행 센터 열람';
export const studioCommand = financeCommands(PURPOSE);
/** Without the finance right it asks for the PIN, and runs `retry` after a correct one. */
export const mayUseStudio = (retry: () => unknown) => requireFinance(PURPOSE, retry);
