/*
 * Renders the entry box above the board's list, for post-its and for notes alike. What is typed
 * and attached lives in a draft per tab outside the component, so it is still there when the
 * composer is mounted again. Text, pasted or dropped pictures and the file button all write to
 * that draft, and the button or Ctrl+Enter hands over to addNewMemo. The component itself only
 * keeps whether the user has turned away from the box, which decides if it shrinks to its resting
 * form.
 */
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { userChanged } from '../../core/app-events';
import { state } from '../../core/state';
import { openLoginModal } from '../../people/login-modal';
import { openUserModal } from '../../people/user-modal';
import { keepSetting, numberSetting } from '../../shell/device-settings';
import {
  cx,
  FileButton,
  firstPicture,
  Icon,
  isEnter,
  isTouchScreen,
  Select,
  SmallButton,
  TextArea,
  useEmitter,
  useObservable,
  usePictureIntake,
  useRows,
  withoutShortcuts,
} from '../../ui';
import { withWholeBrackets } from '../members/content';
import { attachTo } from '../members/drafts';
import { getMyMemberIdentity } from '../members/identity';
import { ALL, ALL_MEMBERS } from '../members/message';
import { Picture } from '../members/picture';
import { noteRecipients } from '../members/recipients';
import { noteDraft, readdressNote, recipient } from '../notes/actions';
import {
  addNewMemo,
  draftOn,
  FIRST_COLOR,
  normalizePostitColor,
  POSTIT_COLORS,
  sayAttached,
} from './postits';
import { type BoardTab, choosePostitColor, renderMemosPanel } from './state';

/**
 * The least height applies both when storing and when reading. A stored 30 is ignored and the
 * stylesheet decides, while 60 becomes "60px".
 */
const INPUT_HEIGHT = { key: 'zodaz_memo_input_height', field: 'memoInputHeight', least: 42 } as const;

type QuickMemo = ReturnType<typeof draftOn>;

const ColorDots = () => (
  <div id="memo-color-dots-bar">
    {POSTIT_COLORS.map(({ color, name }) => {
      // As long as no color has been chosen, the first one counts as chosen, so one dot is marked
      // from the start.
      const isChosen = color === (state.selectedPostitColor || FIRST_COLOR);
      return (
        <button
          key={color}
          class={cx('p-dot', isChosen && 'selected')}
          title={name}
          aria-label={name}
          aria-pressed={isChosen}
          data-pcolor={color}
          style={{ background: color }}
          onClick={() => choosePostitColor(color)}
        />
      );
    })}
  </div>
);

/**
 * These two stand among member names in the same select, so they must be values that no member has
 * as a name.
 */
const SWITCH_ME = '__SWITCH_ME__';
const ADD_MEMBER = '__ADD_MEMBER__';

function Recipient() {
  // The options are computed while rendering. A change to the members or the memos has to redraw
  // them, or a new colleague could not be picked.
  useRows('cal_memos', 'cal_users');
  const options = [
    { value: ALL, label: ALL_MEMBERS },
    ...noteRecipients().map(({ name, dept }) => ({
      value: name,
      label: dept ? `${name} (${dept})` : name,
    })),
    { value: '', label: '──────────', disabled: true },
    { value: SWITCH_ME, label: `내 이름 전환 (현재: ${getMyMemberIdentity().name})` },
    { value: ADD_MEMBER, label: '＋ 사무실 멤버 추가...' },
  ];
  // The two commands open a window and leave the recipient as it was. Other values are a member's
  // name or ALL and become the new recipient.
  function choose(value: string) {
    if (value === SWITCH_ME) openLoginModal();
    else if (value === ADD_MEMBER) openUserModal();
    else {
      // The recipient changes before the panel is redrawn, because the placeholder of the text
      // field names the recipient too.
      readdressNote(value);
      renderMemosPanel();
    }
  }
  return (
    <div id="dm-recipient-bar">
      <label for="dm-recipient-select">받는이</label>
      <Select id="dm-recipient-select" value={recipient()} options={options} onChange={choose} />
    </div>
  );
}

function PicturePreview({ draft }: { draft: QuickMemo }) {
  // Watches the draft itself, so the preview appears with a picture and goes when the draft loses
  // it. Cancelling empties the picture and leaves the typed text alone.
  const { picture } = useObservable(draft);
  if (!picture) return null;
  return (
    <div id="quick-memo-img-preview" class="memo-attachment">
      <Picture source={picture} title="첨부 예정 이미지" />
      <span class="hint">
        <Icon emoji="📷" /> 이미지 첨부됨 (붙이기 클릭 시 저장)
      </span>
      <SmallButton variant="ghost" onClick={() => draft.set({ picture: '' })}>
        ✕ 취소
      </SmallButton>
    </div>
  );
}

/**
 * The wording for a reply needs a single recipient. If the draft is still marked as a reply but
 * ALL is chosen, the text falls through to the general one for all members.
 */
function placeholderOf(tab: BoardTab): string {
  if (tab === 'work') return '공용 포스트잇 메모 입력 (Ctrl+V 이미지 첨부)';
  if (tab === 'personal') return '나만 보는 개인 포스트잇 입력 (Ctrl+V 이미지 첨부)';
  const to = recipient();
  if (noteDraft().get().isReply && to !== ALL) return `${to}님에게 답장 입력...`;
  return `${to === ALL ? '전체 멤버에게' : `${to}님에게`} 보낼 쪽지 입력 (Ctrl+V 이미지 첨부)`;
}

export function Composer({ tab }: { tab: BoardTab }) {
  const draft = draftOn(tab);
  const { text, picture } = useObservable(draft);
  // The name on the profile button is read during rendering, so a change of user has to trigger
  // one.
  useEmitter(userChanged);
  // Shared by paste, drop and the file button. The message appears only if attachTo reports
  // success, so a selection without a usable picture is not announced as attached.
  const attach = async (files: File[], from?: 'paste' | 'drop') => {
    if (await attachTo(draft, firstPicture(files))) sayAttached(from);
  };
  const { isOver, areaProps } = usePictureIntake(attach);
  const height = numberSetting(INPUT_HEIGHT.key, INPUT_HEIGHT.field, 0);
  const isNote = tab === 'dm';
  // True at the start, so an empty composer begins at rest. Resting also needs an empty draft:
  // with text or a picture in it, the box stays open after a click elsewhere.
  const [isLeft, setLeft] = useState(true);
  const area = useRef<HTMLDivElement>(null);
  // Registered once per mounting. The listener can stay the same because it reads the element
  // through the ref and the setter does not change. Without the cleanup, each change of tab would
  // leave another listener on the document.
  useLayoutEffect(() => {
    // Not when it loses the focus: what stands below would move under the press.
    const restAfterClick = ({ target }: Event) => {
      // A click on the composer's own buttons or color dots is inside the area and does not send
      // it to rest.
      if (!area.current!.contains(target as Node)) setLeft(true);
    };
    document.addEventListener('click', restAfterClick);
    return () => document.removeEventListener('click', restAfterClick);
  }, []);
  return (
    <div
      ref={area}
      id="memo-composer-wrap"
      class={cx(isNote && 'is-note', isLeft && !text && !picture && 'resting', isOver && 'over')}
      style={{ '--composer-bg': isNote ? undefined : normalizePostitColor(state.selectedPostitColor) }}
      onFocusIn={() => setLeft(false)}
      {...areaProps}
    >
      {isNote && <Recipient />}
      <TextArea
        {...draft.bind('text')}
        id="quick-memo-input"
        class="one-line"
        rows={1}
        aria-label={isNote ? '쪽지' : '포스트잇'}
        placeholder={withWholeBrackets(withoutShortcuts(placeholderOf(tab)))}
        style={{ height: height >= INPUT_HEIGHT.least ? `${height}px` : undefined }}
        onPointerUp={({ currentTarget: { style, offsetHeight } }) => {
          // The end of a drag on the field's corner is seen as a released pointer. An inline
          // height is there only after a resize or from a stored setting, so a mere click into an
          // untouched field stores nothing. Heights below 42 are not kept.
          if (style.height && offsetHeight >= INPUT_HEIGHT.least)
            keepSetting(INPUT_HEIGHT.key, INPUT_HEIGHT.field, offsetHeight);
        }}
        onKeyDown={(event) => {
          // Enter alone makes a new line as usual. With Ctrl, or Cmd on a Mac, it submits, and the
          // default is prevented so that the key does not also act on the text.
          if (!(event.ctrlKey || event.metaKey) || !isEnter(event)) return;
          event.preventDefault();
          void addNewMemo();
        }}
      />
      <PicturePreview draft={draft} />
      <div class="memo-composer-tools">
        {isNote ? (
          <button id="dm-my-profile-chip" title="클릭하여 내 이름 전환" onClick={() => openLoginModal()}>
            나: {getMyMemberIdentity().name} ▾
          </button>
        ) : (
          <>
            <ColorDots />
            {!isTouchScreen() && <span id="memo-composer-hint">Ctrl+Enter 빠른 등록</span>}
          </>
        )}
        <span class="spacer" />
        <FileButton
          id="btn-memo-attach-img"
          inputId="memo-img-file-input"
          size="sm"
          icon="📷"
          accept="image/*"
          title="사진·캡처 이미지 첨부 (Ctrl+V)"
          onFiles={attach}
        />
        <SmallButton id="btn-add-memo" onClick={() => addNewMemo()}>
          {isNote ? '보내기' : '등록'}
        </SmallButton>
      </div>
    </div>
  );
}
