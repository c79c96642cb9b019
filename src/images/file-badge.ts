/*
 * Picks an icon, a label and colours for an attachment from the ending of its name, by a lookup in
 * a fixed table.
 */
import { command } from '../core/command';

export interface FileBadge {
  icon: string;
  label: string;
  bg: string;
  color: string;
}

/**
 * The first match wins. Patterns need the dot and the end of the name but ignore case: "견적.XLSX"
 * gets 엑셀, while "pdf" matches nothing.
 */
const BADGES: readonly [RegExp, FileBadge][] = [
  [/\.(xlsx|xls|csv)$/i, { icon: '📊', label: '엑셀', bg: 'rgba(16,185,129,0.2)', color: '#6ee7b7' }],
  [/\.pdf$/i, { icon: '📕', label: 'PDF', bg: 'rgba(239,68,68,0.2)', color: '#fca5a5' }],
  [/\.hwpx?$/i, { icon: '📘', label: '한글HWP', bg: 'rgba(56,189,248,0.2)', color: '#7dd3fc' }],
  [/\.docx?$/i, { icon: '📄', label: '워드', bg: 'rgba(59,130,246,0.2)', color: '#93c5fd' }],
  [/\.pptx?$/i, { icon: '📙', label: 'PPT', bg: 'rgba(249,115,22,0.2)', color: '#fdba74' }],
  [/\.(ai|psd)$/i, { icon: '🎨', label: '디자인원본', bg: 'rgba(168,85,247,0.2)', color: '#d8b4fe' }],
  [/\.(zip|rar|7z)$/i, { icon: '📦', label: '압축', bg: 'rgba(234,179,8,0.2)', color: '#fde047' }],
];
/**
 * Also the answer for null, undefined and empty names, which are tested as ''.
 */
const OTHER: FileBadge = { icon: '📎', label: '파일', bg: 'rgba(148,163,184,0.2)', color: '#cbd5e1' };

/** The badge of an attachment, by its file name or its extension with the dot. */
export const getFileIconBadge = command(
  'getFileIconBadge',
  (name: string | null | undefined): FileBadge =>
    BADGES.find(([ending]) => ending.test(name ?? ''))?.[1] ?? OTHER,
);
