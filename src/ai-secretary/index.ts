import type { Feature } from '../shell/feature';
import './pipeline';

export const aiSecretary: Feature = { name: 'ai-secretary' };
