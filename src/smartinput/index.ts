import type { Feature } from '../shell/feature';
import './pattern-score';
import './register-vendor';
import './smart-title';

export const smartInput: Feature = { name: 'smartinput' };
