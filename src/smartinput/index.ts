import type { Feature } from '../shell/feature';
import { keepSuggestionsReady } from './history/prepare';

export const smartInput: Feature = { name: 'smartinput', start: [keepSuggestionsReady] };
