/*
 * Hooks banners, notes, update notice and usage meter into the shell: what is drawn goes in as
 * regions, layers and chips, what runs is started by timers after connecting. The delays stagger
 * the work, with banners first and the meter and notes last.
 */
import './notices.css';
import type { Feature } from '../shell/feature';
import { SidebarBannerSlot } from './banners/banner';
import { startBanners } from './banners/banners';
import { NoteChip, NoteInbox, PhoneNoteChip } from './notes/inbox';
import { startNotes } from './notes/notes';
import { DirectNoticeBar } from './notes/notice-bar';
import { NotePopup } from './notes/popup';
import { startUpdateNotice } from './update-notice';
import { UpdateNoticePopup } from './update-notice-popup';
import { tickActiveUsageMeter } from './usage';

const MINUTE = 60_000;

/**
 * Ticks once at once, with the flag set, then every minute without it. The timer's handle isn't
 * kept, so a second call would add a second timer.
 */
function startUsageMeter() {
  void tickActiveUsageMeter(true);
  setInterval(() => void tickActiveUsageMeter(), MINUTE);
}

export const notices: Feature = {
  name: 'notices',
  regions: { 'sidebar-banner': SidebarBannerSlot, 'below-title-bar': DirectNoticeBar },
  layers: [NoteInbox, NotePopup, UpdateNoticePopup],
  titleBarChips: [{ order: 50, Chip: NoteChip }],
  phoneChips: [{ order: 46, Chip: PhoneNoteChip }],
  // After the firm's own rows: the first screens come before anything of the maker's.
  afterConnect: [
    () => void setTimeout(startBanners, 450),
    () => void setTimeout(startUpdateNotice, 2200),
    () =>
      void setTimeout(() => {
        startUsageMeter();
        startNotes();
      }, 2500),
  ],
};
