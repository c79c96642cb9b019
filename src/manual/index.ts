/*
 * Offers the manual to the shell: its modal as a layer, and two ways to open it.
 */
import './manual.css';
import type { Feature } from '../shell/feature';
import { ManualModal, openUserManualModal } from './manual-modal';

/**
 * Passes no argument on, so the manual opens with all cards.
 */
const open = () => openUserManualModal();

export const manual: Feature = {
  name: 'manual',
  layers: [ManualModal],
  menu: { manual: open },
  titleBarButtons: [
    { id: 'btn-open-manual', text: () => '📘 설명서', title: '사용설명서 보기', press: open, inBar: true },
  ],
};
