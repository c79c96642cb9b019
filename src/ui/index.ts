/** The kit that screens are made of. README.md has an example of each part. */

export * from '../core/device/touch';
export * from '../core/observable';
export * from './action-menu';
export * from './button';
export * from './choices';
export * from './classes';
export { SHEETS } from './document/fit';
export * from './document/html';
export * from './document/viewer';
export * from './dom/aimed-tap';
export * from './dom/back-button';
export { useClosing } from './dom/escape';
export * from './dom/follow-end';
export * from './dom/go-to-field';
export * from './dom/is-on-control';
export * from './dom/move-by-arrow';
export * from './dom/next-cell';
export * from './dom/phone-keyboard';
export * from './dom/scroll-sideways';
export { passDatesWithOneTab, tabPast } from './dom/tab-stops';
export * from './dom/track-pointer';
export * from './error-boundary';
export * from './files/clipboard';
export * from './files/copied-table';
export * from './files/csv';
export * from './files/download';
export * from './files/open-link';
export * from './files/pictures';
export * from './floating/floating-button';
export { FloatingPanelWindow, PanelHeader } from './floating/floating-panel';
export * from './floating/mirror';
export * from './floating/panel';
export * from './floating/popout';
export * from './forms/combo-box';
export * from './forms/draft';
export * from './forms/email-input';
export * from './forms/inputs';
export * from './forms/keys';
export * from './forms/number-input';
export * from './forms/proposed-day';
export * from './hooks';
export { KEPT_HERE } from './kept-here';
export * from './layout';
export * from './libraries';
export * from './modal/confirm-present';
export * from './modal/dialogs';
export * from './modal/focus-trap';
export { CloseButton, Modal, ModalContent, ModalHeader } from './modal/modal';
export * from './modal/modal-stack';
export * from './modal/modal-zoom';
// In the place of the plain dialogs.
export {
  askWhichWay,
  chooseAction,
  confirmAction,
  type Question,
  saveAfter,
  withPresentAnswers,
} from './modal/present-answers';
export * from './modal/tap-shield';
export { PartyName } from './party-name';
export * from './popover';
export * from './quiet-emoji';
export * from './table/data-table';
