import type { Feature } from '../shell/feature';
import './workbook/settlement-export';

export const taxMail: Feature = { name: 'taxmail' };
