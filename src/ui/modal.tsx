import type { ComponentChildren } from 'preact';
import { command } from '../core/command';

export const openModal = command('openModal', (id: string) => {
  document.getElementById(id)?.classList.remove('hidden');
});

export const closeModal = command('closeModal', (id: string) => {
  document.getElementById(id)?.classList.add('hidden');
});

interface ModalProps {
  id: string;
  title: ComponentChildren;
  children: ComponentChildren;
  footer?: ComponentChildren;
  /** Any CSS width; the modal never grows beyond the window. */
  width?: string;
}

/** The frame of a modal, drawn once and hidden until `openModal`. Redraw what changes inside it by itself. */
export const Modal = ({ id, title, children, footer, width }: ModalProps) => (
  <div id={id} class="modal-backdrop hidden">
    <div class="modal-box" role="dialog" aria-modal="true" aria-labelledby={`${id}-title`} style={{ width }}>
      <header class="modal-header">
        <h2 id={`${id}-title`}>{title}</h2>
        <button type="button" class="modal-close" title="닫기" onClick={() => closeModal(id)}>
          ✕
        </button>
      </header>
      <div class="modal-body">{children}</div>
      {footer && <footer class="modal-footer">{footer}</footer>}
    </div>
  </div>
);
