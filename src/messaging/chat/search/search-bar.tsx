/*
 * Shows the search field with its scope switch, counter and step buttons while `chatSearch` is
 * open. It keeps no search state itself: typing, keys and buttons call the commands in `./search`,
 * and their changes come back through the store.
 */
import { useLayoutEffect, useRef } from 'preact/hooks';
import { isComposing, isEnter, SmallButton, TextInput, useObservable } from '../../../ui';
import {
  chatSearch,
  onOfficeChatSearchInput,
  stepOfficeChatSearch,
  toggleOfficeChatSearchBar,
  toggleOfficeChatSearchScope,
} from './search';

function Bar() {
  // `index` is −1 when nothing is found, so the counter reads 0/0; the last of five matches reads
  // 5/5.
  const { query, found, index, isEverywhere } = useObservable(chatSearch);
  const input = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => input.current!.focus(), []);

  function onKeyDown(event: KeyboardEvent) {
    if (isEnter(event)) {
      event.preventDefault();
      stepOfficeChatSearch(event.shiftKey ? -1 : 1);
    } else if (event.key === 'Escape' && !isComposing(event)) {
      // While an input method is composing a syllable, Escape belongs to it and doesn't get here.
      // Stopping the event keeps handlers further up from acting on the same key.
      event.preventDefault();
      event.stopPropagation();
      toggleOfficeChatSearchBar(false);
    }
  }
  return (
    <div id="office-chat-search-bar">
      <SmallButton
        id="office-chat-search-scope"
        active={isEverywhere}
        title="현재 대화방 / 전체 대화방 통합검색 전환"
        onClick={() => toggleOfficeChatSearchScope()}
      >
        {isEverywhere ? '전체방' : '현재방'}
      </SmallButton>
      <TextInput
        id="office-chat-search-input"
        inputRef={input}
        value={query}
        placeholder="대화·초성·보낸이 검색 (Enter 다음)"
        onChange={(text) => onOfficeChatSearchInput(text)}
        onKeyDown={onKeyDown}
      />
      <span id="office-chat-search-count">
        {index + 1}/{found.length}
      </span>
      <SmallButton icon="▲" title="이전 검색결과 (Shift+Enter)" onClick={() => stepOfficeChatSearch(-1)} />
      <SmallButton icon="▼" title="다음 검색결과 (Enter)" onClick={() => stepOfficeChatSearch(1)} />
      <SmallButton icon="✕" title="검색 닫기 (Esc)" onClick={() => toggleOfficeChatSearchBar(false)} />
    </div>
  );
}

/**
 * Mounting `Bar` anew at each opening is what makes its focus effect run again.
 */
export const SearchBar = () => (useObservable(chatSearch, ({ isOpen }) => isOpen) ? <Bar /> : null);
