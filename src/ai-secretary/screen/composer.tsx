/** Where a command is written, spoken or given a picture. */

import { useRef, useState } from 'preact/hooks';
import { estimateDataUrlKB } from '../../core/device/images';
import { holds } from '../../core/user/desk';
import {
  Button,
  cx,
  FileButton,
  Icon,
  isComposing,
  isTouchScreen,
  observable,
  runAction,
  TextArea,
  useLatest,
  useObservable,
} from '../../ui';
import { attachPicture, conversation } from '../conversation';
import { getKnownVendorList } from '../money/parties';
import { handleUserCommand } from '../pipeline';
import { completeParty, suggestParties } from './party-suggestions';
import { compressAndAttachAiImage } from './picture';
import { isListening, toggleListening } from './speech';

/** What stands in the input, and what it proposes while it is empty. */
export const typedOrder = observable('');
export const proposedOrder = observable('명령 입력 · @거래처 · Ctrl+V 사진 첨부 가능');
holds([typedOrder.keep], {
  storedAs: 'assistant-line',
  name: 'AI 비서에게 쓰던 글',
  // Spaces and line breaks alone don't count as something that could be lost.
  isUnsaved: () => typedOrder.get().trim() !== '',
});

/**
 * Found by its id, so other modules can call this without a ref. Nothing happens while the
 * composer isn't on the page.
 */
export const focusComposer = () => document.getElementById('ais-input')?.focus();

function send(): void {
  const text = typedOrder.get();
  // A picture is an order by itself, so empty text is let through when one is attached.
  if (!text.trim() && !conversation.get().picture) return;
  // The input is emptied before the command starts, so the user can write the next one while it
  // runs. The command works from the copy in `text`.
  typedOrder.set('');
  void runAction(() => handleUserCommand(text));
}

function AttachedPicture() {
  const picture = useObservable(conversation, ({ picture }) => picture);
  if (!picture) return null;
  return (
    <div id="ais-img-preview-bar" class="ais-img-preview-bar has-img">
      <img id="ais-img-preview-thumb" src={picture.dataUrl} alt="첨부 미리보기" />
      <div>
        <p id="ais-img-preview-name">
          <Icon emoji="📷" /> {picture.name} ({estimateDataUrlKB(picture.base64)}KB · 장부 OCR 고속엔진)
        </p>
        <p class="hint">"이 카톡 견적서 써줘" / "내일 일정 잡아줘" / "장부 기장해줘"</p>
      </div>
      <Button id="ais-img-clear-btn" icon="✕" title="첨부 취소" onClick={() => attachPicture(null)} />
    </div>
  );
}

interface SuggestionsProps {
  names: readonly string[];
  active: number;
  onPick: (name: string) => void;
}

const PartySuggestions = ({ names, active, onPick }: SuggestionsProps) => (
  <div id="ais-vendor-ac" class="ais-vendor-ac open" role="listbox" aria-label="거래처">
    <p>
      <Icon emoji="🏢" /> 거래처 빠른 선택 (↑↓ 이동 · Enter 확정)
    </p>
    {names.map((name, index) => (
      <div
        key={name}
        ref={(row) => {
          // This function is new at each draw, so it runs again whenever the choice moves.
          // `nearest` scrolls only when the row is out of view. The row is null when it leaves the
          // page.
          if (index === active) row?.scrollIntoView({ block: 'nearest' });
        }}
        role="option"
        tabIndex={-1}
        aria-selected={index === active}
        class={cx('ais-vendor-ac-item', index === active && 'active')}
        data-vac={name}
        // Not a click, which would take the focus from the input.
        onPointerDown={(event) => {
          event.preventDefault();
          onPick(name);
        }}
      >
        <span>
          <Icon emoji="🏢" /> <b>{name}</b>
        </span>
        <small>선택</small>
      </div>
    ))}
  </div>
);

export function Composer() {
  const text = useObservable(typedOrder);
  const placeholder = useObservable(proposedOrder);
  const isRecording = useObservable(isListening);
  const input = useRef<HTMLTextAreaElement>(null);
  const [names, setNames] = useState<readonly string[]>([]);
  const [chosen, setChosen] = useState(0);
  // Typing on can shorten the list below the chosen place: with `chosen` 4 and two names left, the
  // active one is 1. An empty list gives -1, so the names are checked before this is used.
  const active = Math.min(chosen, names.length - 1);
  // Lets the key handler see the present list and choice even if it was created in an earlier
  // draw.
  const latest = useLatest({ names, active });

  // The choice is reset as well, so that the next list starts at its first name.
  function hide() {
    setNames([]);
    setChosen(0);
  }
  const split = () => {
    const caret = input.current!.selectionStart ?? input.current!.value.length;
    return [input.current!.value.slice(0, caret), input.current!.value.slice(caret)] as const;
  };
  function suggest() {
    // Only what stands before the caret is searched, so a name can be completed in the middle of a
    // sentence.
    const found = suggestParties(split()[0], getKnownVendorList());
    if (found.length) setNames(found);
    else hide();
  }
  function pick(name: string) {
    // Taken before the text is replaced. What follows the caret is kept, and the caret later goes
    // to the end of the completed part, ahead of the rest.
    const [before, after] = split();
    const completed = completeParty(before, name);
    typedOrder.set(completed + after);
    hide();
    // The input gets the new text when it is drawn.
    setTimeout(() => {
      input.current?.focus();
      input.current?.setSelectionRange(completed.length, completed.length);
    });
  }
  function chooseByKey(event: KeyboardEvent) {
    const { names, active } = latest.current;
    // While Hangul is being composed, Enter and the arrows belong to the input method and must not
    // pick a name.
    if (!names.length || isComposing(event)) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Adding the length keeps the remainder from going negative, so the choice wraps round. Of
    // three names, up from 0 gives (0 - 1 + 3) % 3 = 2, and down from 2 gives 0.
    if (step) setChosen((active + step + names.length) % names.length);
    else if (event.key === 'Enter' || event.key === 'Tab') pick(names[active]!);
    else if (event.key === 'Escape') hide();
    else return;
    // Reached only by keys that the list has used. Otherwise Tab would leave the input as well,
    // and the arrows would move the caret.
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    <>
      <AttachedPicture />
      <div class="ais-composer">
        {names.length > 0 && <PartySuggestions names={names} active={active} onPick={pick} />}
        <FileButton
          id="ais-img-btn"
          inputId="ais-img-file"
          icon="📷"
          accept="image/*"
          title="사진/카톡 캡처 첨부 (채팅창에 Ctrl+V 붙여넣기 또는 드래그도 가능!)"
          onFiles={async ([file]) => {
            // The focus returns only once the picture has been dealt with, so the user can go
            // straight on to write what to do with it.
            await compressAndAttachAiImage(file);
            focusComposer();
          }}
        />
        <Button
          id="ais-mic-btn"
          icon={isRecording ? '⏹️' : '🎤'}
          class={cx(isRecording && 'recording')}
          title="음성으로 명령하기 (한국어)"
          onClick={() => toggleListening(handleUserCommand)}
        />
        <TextArea
          id="ais-input"
          class="one-line"
          rows={1}
          aria-label="명령"
          autofocus
          inputRef={input}
          placeholder={isTouchScreen() ? placeholder.replace(/ · Ctrl\+V.*/, '') : placeholder}
          value={text}
          onChange={(value) => {
            typedOrder.set(value);
            suggest();
          }}
          onKeyDown={chooseByKey}
          onBlur={hide}
          onEnter={send}
        />
        <Button id="ais-send-btn" variant="primary" onClick={send}>
          실행
        </Button>
      </div>
    </>
  );
}
