/*
 * Assembles the image feature; the bare imports run their modules' `command` calls.
 */
import './event-images';
import './file-badge';
import type { Feature } from '../shell/feature';
import { LightboxModal } from './lightbox';

export const images: Feature = { name: 'images', layers: [LightboxModal] };
