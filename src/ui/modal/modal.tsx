import './modal.css';
import './dense-modal.css';
import { type ComponentChildren, createContext, type TargetedEvent } from 'preact';
import { useContext, useLayoutEffect, useRef } from 'preact/hooks';
import { holds, holdsWork, keeping } from '../../core/user/desk';
import { ActionMenu } from '../action-menu';
import { Button } from '../button';
import { cx } from '../classes';
import { useBackButton } from '../dom/back-button';
import { isNativePopoverOpen } from '../dom/escape';
import { ErrorBoundary } from '../error-boundary';
import { isEnter } from '../forms/keys';
import { useLatest, useObservable } from '../hooks';
import { closePopover } from '../popover';
import { quietEmoji } from '../quiet-emoji';
import { confirmAction } from './dialogs';
import { useFocusTrap } from './focus-trap';
import { ModalId } from './modal-id';
import { closeModal, modalClosed, observeBackdrop, openModals } from './modal-stack';
import {
  layoutOf,
  resetModalBoxLayout,
  startMove,
  startResize,
  toggleMaximizeModalBox,
} from './modal-window';
import { followFontScale, useTextZoomItems } from './modal-zoom';
import { ResizeGrips } from './resize-grips';

const boxOf = (event: TargetedEvent<HTMLElement>) => event.currentTarget.closest<HTMLElement>('.modal-box')!;

type CloseAction = () => unknown;
/** What the ✕ does where it does more than close the modal. */
const Closing = createContext<{ current?: CloseAction }>({});
/** Closes the modal, after a question where changes of its draft would be lost. */
const Leaving = createContext<CloseAction>(() => {});

interface ContentProps {
  title: ComponentChildren;
  subtitle?: ComponentChildren;
  /** In the header, before the window's controls. */
  actions?: ComponentChildren;
  /** The main action last. What stands before a `Spacer` goes to the left. */
  footer?: ComponentChildren;
  /** For a modal whose ✕ must ask or do something first. `onClick` closes it. */
  close?: { label?: string; onClick: CloseAction };
  children: ComponentChildren;
}

interface ModalProps extends Partial<Pick<ContentProps, 'title' | 'footer' | 'children'>> {
  id: string;
  /** 440, 620, 860 or 1120 px wide; `xl` also takes the full height, for a table that grows. */
  size?: 'sm' | 'md' | 'lg' | 'xl';
  /** Any CSS width, in place of the size's. */
  width?: string;
  /** On the box: the root of the feature's CSS. */
  class?: string;
  /** Escape and the back button ask before they close a form that was typed into; here nothing would be lost. */
  closesUnasked?: boolean | (() => boolean);
  /** Nothing is lost here either: the draft outlives the window, which comes back with its writer. */
  keepsDraft?: boolean | undefined;
  /** Whether a form holds what isn't saved: `draft.isDirty`. Then its ✕ and its `CloseButton` ask too. */
  hasChanges?: () => boolean;
  closeOnBackdrop?: boolean;
  /** Ctrl+Enter in any of its fields presses the main button. */
  savesByKey?: boolean;
  /** After it has been closed, in whatever way. */
  onClose?: () => void;
}

/** A header by which the box is moved, for a modal that has controls of its own there. */
export const ModalHeader = ({ children }: { children: ComponentChildren }) => (
  <header
    class="modal-header"
    title="마우스로 드래그하여 창 이동 (더블클릭: 넓게 보기 / 복원)"
    onPointerDown={(event) => startMove(event, boxOf(event))}
    onDblClick={(event) => {
      if (!(event.target as Element).closest('button, input, select, a'))
        toggleMaximizeModalBox(boxOf(event));
    }}
  >
    {children}
  </header>
);

/** They are rarely needed, and a double click on the header enlarges too. */
function WindowMenu({ id }: { id: string }) {
  const isMaximized = useObservable(layoutOf(id), (layout) => layout.isMaximized);
  const box = () => document.querySelector<HTMLElement>(`[data-modal-id="${id}"]`)!;
  return (
    <ActionMenu
      class="modal-window-menu"
      icon="⤢"
      title="창 크기 · 글자 크기"
      items={[
        ...useTextZoomItems(),
        '-',
        {
          label: isMaximized ? '🗗 복원' : '⤢ 넓게',
          title: '창을 넓게 확대하거나 원래 크기로 복원합니다',
          onClick: () => toggleMaximizeModalBox(box()),
        },
        {
          label: '↺ 기본크기',
          title: '창 위치와 크기를 기본 중앙 상태로 되돌립니다',
          onClick: () => resetModalBoxLayout(box()),
        },
      ]}
    />
  );
}

function WindowControls({ id, close }: { id: string } & Pick<ContentProps, 'close'>) {
  const leave = useContext(Leaving);
  return (
    <div class="modal-controls">
      <WindowMenu id={id} />
      <button
        class={cx('modal-close', close?.label && 'labelled')}
        title="닫기"
        data-close={id}
        onClick={close?.onClick ?? (() => leave())}
      >
        {quietEmoji(close?.label ?? '✕')}
      </button>
    </div>
  );
}

/** In the footer of a form that isn't saved by closing it. */
export function CloseButton() {
  const leave = useContext(Leaving);
  return <Button onClick={() => leave()}>닫기</Button>;
}

/** Header, body and footer, returned by the component inside a `Modal`. */
export function ModalContent({ title, subtitle, actions, footer, close, children }: ContentProps) {
  const id = useContext(ModalId);
  useContext(Closing).current = close?.onClick;
  return (
    <>
      <ModalHeader>
        <div class="modal-heading">
          <h2 id={`${id}-title`}>{quietEmoji(title)}</h2>
          {subtitle && <p>{quietEmoji(subtitle)}</p>}
        </div>
        {actions && <div class="modal-actions">{actions}</div>}
        <WindowControls id={id} close={close} />
      </ModalHeader>
      <div class="modal-body">{children}</div>
      {footer && <footer class="modal-footer">{footer}</footer>}
    </>
  );
}

/** The modals that were typed into since they were opened. */
const typedIn = new Set<string>();
holds(
  [
    keeping(
      () => [...typedIn],
      (ids) => {
        typedIn.clear();
        for (const id of ids) typedIn.add(id);
      },
    ),
  ],
  { storedAs: 'typed-windows' },
);

const TYPED = 'textarea, [contenteditable], input:not([type="search"], [type="checkbox"], [type="radio"])';

const titleOf = (id: string) => document.getElementById(`${id}-title`)?.textContent?.trim() || '열려 있는 창';

/** Escape and the back button do what its ✕ does, but a slip doesn't throw away what was typed. */
function useClosingByKey({
  id,
  closesUnasked,
  keepsDraft = false,
  hasChanges,
}: Pick<ModalProps, 'id' | 'closesUnasked' | 'keepsDraft' | 'hasChanges'>) {
  const closing = useRef<CloseAction | undefined>(undefined);
  const mayLose = () =>
    confirmAction({
      text: '이 창을 닫을까요?\n저장하지 않은 내용은 사라집니다.',
      confirmLabel: '닫기',
    });
  const leave = async () => {
    if (!hasChanges?.() || (await mayLose())) closeModal(id);
  };
  const wouldLose = () => {
    const isSafe = typeof closesUnasked === 'function' ? closesUnasked() : closesUnasked;
    return !isSafe && !keepsDraft && (typedIn.has(id) || Boolean(hasChanges?.()));
  };
  const comesBack = () => keepsDraft && typedIn.has(id);
  useLayoutEffect(() => holdsWork({ name: () => titleOf(id), isUnsaved: wouldLose, comesBack, modalId: id }));
  useLayoutEffect(() => () => void typedIn.delete(id), [id]);
  const close = async () => {
    if (wouldLose() && !(await mayLose())) return;
    await (closing.current ?? (() => closeModal(id)))();
  };
  useBackButton(close);
  const onEscape = () => {
    if (isNativePopoverOpen()) return false;
    if (!closePopover()) void close();
    return true;
  };
  const noteTyping = (event: Event) => {
    if ((event.target as Element).matches(TYPED)) typedIn.add(id);
  };
  return { closing, leave, noteTyping, onEscape };
}

/** As a click does, it leaves the field first, which passes on what was typed. */
function pressMainButton(event: TargetedEvent<HTMLElement, KeyboardEvent>) {
  if (!(event.ctrlKey || event.metaKey) || !isEnter(event) || event.repeat) return;
  const button = event.currentTarget.querySelector<HTMLElement>('.modal-footer .btn-primary');
  event.preventDefault();
  button?.focus();
  button?.click();
}

function Box({ id, size = 'md', width, class: name, savesByKey, children, ...closes }: ModalProps) {
  const ref = useRef<HTMLDivElement>(null);
  const layout = useObservable(layoutOf(id));
  const { closing, leave, noteTyping, onEscape } = useClosingByKey({ id, ...closes });
  useFocusTrap(ref, onEscape);
  const px = (length?: number) => (length ? `${length}px` : undefined);
  return (
    <div
      ref={ref}
      class={cx(
        'modal-box',
        `modal-${size}`,
        (layout.width || layout.height || layout.isMaximized) && 'modal-user-sized',
        layout.isMaximized && 'modal-is-maximized',
        name,
      )}
      role="dialog"
      aria-modal="true"
      aria-labelledby={`${id}-title`}
      tabIndex={-1}
      data-modal-id={id}
      onInput={noteTyping}
      onKeyDown={savesByKey ? pressMainButton : undefined}
      style={{
        '--modal-width': width,
        width: px(layout.width),
        height: px(layout.height),
        translate: layout.tx || layout.ty ? `${layout.tx}px ${layout.ty}px` : undefined,
      }}
    >
      <ErrorBoundary>
        <Closing.Provider value={closing}>
          <Leaving.Provider value={leave}>{children}</Leaving.Provider>
        </Closing.Provider>
      </ErrorBoundary>
      <ResizeGrips onPress={(event, direction) => startResize(event, boxOf(event), direction)} />
    </div>
  );
}

/**
 * The backdrop is always in the page; the children exist only while it is open, so the hooks belong in
 * them. With a `title`, they are put into a `ModalContent`; without one, they bring their own.
 */
export function Modal({ title, footer, children, ...props }: ModalProps) {
  const { id, closeOnBackdrop } = props;
  const ref = useRef<HTMLDivElement>(null);
  const isOpen = useObservable(openModals, (ids) => ids.includes(id));
  const onClose = useLatest(props.onClose);
  useLayoutEffect(() => {
    observeBackdrop(ref.current!);
    return modalClosed.on((closed) => void (closed === id && onClose.current?.()));
  }, [id]);
  useLayoutEffect(() => void (isOpen && followFontScale()), [isOpen]);
  return (
    <div
      ref={ref}
      id={id}
      // Constant, so that Preact leaves `hidden` to the modal stack.
      class="modal-backdrop hidden"
      onMouseDown={(event) => void (closeOnBackdrop && event.target === ref.current && closeModal(id))}
    >
      {isOpen && (
        <ModalId.Provider value={id}>
          <Box {...props}>
            {title === undefined ? (
              children
            ) : (
              <ModalContent title={title} footer={footer}>
                {children}
              </ModalContent>
            )}
          </Box>
        </ModalId.Provider>
      )}
    </div>
  );
}
