/** The card from which a finished PDF is dragged into a chat. It stays until it is closed. */
import './handover.css';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { hostBridge } from '../core/host';
import { showToast } from '../core/toast';
import {
  Button,
  copyWithFeedback,
  flashButtonFeedback,
  Notice,
  quietEmoji,
  SmallButton,
  useObservable,
} from '../ui';
import { type DragCard, dragCard, useRoomBeside } from './handover';
import { copyPng, makePicture } from './share-image';

interface Status {
  tone: 'success' | 'warn' | 'info';
  text: string;
}

/**
 * Progress and result go to two places: the notice on the card, which stays, and a toast. Only
 * 'noConverter' and 'failed' count as problems; every other outcome runs on to the success
 * messages.
 */
async function copyPicture(card: DragCard, button: HTMLElement, setStatus: (status: Status) => void) {
  // Returns before the status is touched, so a card without a document keeps the notice it had.
  if (!card.htmlStr.trim()) return showToast('변환할 문서 내용이 없습니다.', 'warn');
  setStatus({ tone: 'info', text: '⏳ 원본 디자인 그대로 고화질 이미지를 캡처하는 중...' });
  showToast('🖼️ 원본 디자인 그대로 고화질 이미지를 캡처하고 있습니다...', 'info');
  const outcome = await makePicture(card.htmlStr, card.isLandscape, async (png) =>
    (await copyPng(png)) ? 'copied' : 'failed',
  );
  if (outcome === 'noConverter' || outcome === 'failed') {
    const problem =
      outcome === 'failed'
        ? '이미지 복사 중 오류가 발생했습니다.'
        : '이미지 변환 라이브러리를 불러오지 못했습니다.';
    setStatus({ tone: 'warn', text: `⚠️ ${problem}` });
    return showToast(problem, 'warn');
  }
  setStatus({ tone: 'success', text: '✅ 이미지 복사 완료! PC 카톡방에서 Ctrl+V → 엔터로 바로 보내세요!' });
  flashButtonFeedback(button, '✅ 복사 완료!', 2400);
  showToast('🖼️ 원본 고화질 이미지 복사 완료! PC 카톡방에서 Ctrl+V → 엔터로 바로 전송하세요!', 'success');
}

function Card({ card }: { card: DragCard }) {
  const { filePath, fileName, coverMsg } = card;
  const [status, setStatus] = useState<Status>();
  // A ref, because the click handler must see the drag at once and a change needs no new render.
  const wasDragged = useRef(false);
  const startFileDrag = hostBridge()?.startFileDrag;
  // A new card reuses this mounted component, so the old file's notice would stay. Each request
  // makes a new object, so even the same file clears it.
  useLayoutEffect(() => setStatus(undefined), [card]);
  useRoomBeside('card');

  async function openFolder() {
    // Without a host or this method the reply is undefined, which ends in the warning with the
    // general text.
    const reply = await hostBridge()?.revealFileInFolder?.(filePath);
    setStatus(
      reply?.ok
        ? { tone: 'info', text: '📂 PDF 파일이 선택된 폴더를 열었습니다!' }
        : { tone: 'warn', text: `⚠️ ${reply?.error || '폴더를 열지 못했습니다.'}` },
    );
  }
  async function copyMessage() {
    const toast = '📋 카톡 안내문구가 복사되었습니다! (Ctrl+V)';
    // An omitted message arrives as an empty string, hence `||`: the greeting with the file name
    // takes its place. The notice appears only if the copy succeeded.
    if (await copyWithFeedback(coverMsg || `안녕하세요! [${fileName}] 전달드립니다.`, { toast }))
      setStatus({ tone: 'success', text: '📋 카톡 안내문구 복사 완료! 카톡방에서 Ctrl+V 하세요!' });
  }
  function drag(event: DragEvent) {
    wasDragged.current = true;
    // Cancels the browser's own drag of the element, so that the host can start one that carries
    // the file.
    event.preventDefault();
    startFileDrag?.(filePath);
  }
  async function click() {
    // Swallows the one click that follows a drag, then clears the flag so that the next click
    // opens the folder.
    if (wasDragged.current) wasDragged.current = false;
    else await openFolder();
  }

  return (
    <aside id="kakao-pdf-drag-card" class="handover" aria-label="카카오톡 PDF 전송">
      <header>
        <strong>{quietEmoji('💬 카카오톡 PDF 전송 준비 완료')}</strong>
        <SmallButton icon="✕" title="닫기" onClick={() => dragCard.set(null)} />
      </header>
      <div
        class="drag-handle"
        draggable={!!startFileDrag}
        onDragStart={drag}
        // A drag that ended in another window sent no click, and must not swallow the next one.
        onPointerDown={() => {
          wasDragged.current = false;
        }}
        onClick={click}
      >
        <strong>
          {startFileDrag
            ? quietEmoji('🖐️ 여기를 꾹 잡아 카톡방에 드래그 (클릭 시 폴더 열기)')
            : quietEmoji('📂 클릭해서 PDF 폴더 열기 (카톡방에 드래그)')}
        </strong>
        <div class="truncate" title={fileName}>
          {quietEmoji(`📄 ${fileName}`)}
        </div>
      </div>
      <p class="hint">
        {quietEmoji('💡 PDF 파일은 위 노란 박스 드래그 또는 [📂 폴더 열기]에서 카톡방에 끌어다 놓으세요.')}
      </p>
      <p class="hint">
        {quietEmoji('💡 [🖼️ 이미지 Ctrl+V]를 누르면 원본 그대로 복사되어 카톡방에서 Ctrl+V 바로 전송됩니다!')}
      </p>
      {status && <Notice tone={status.tone}>{status.text}</Notice>}
      <footer>
        <Button onClick={openFolder}>📂 폴더 열기</Button>
        <Button onClick={(press) => copyPicture(card, press.currentTarget, setStatus)}>
          🖼️ 이미지 Ctrl+V
        </Button>
        <Button onClick={copyMessage}>📋 문구</Button>
      </footer>
    </aside>
  );
}

/**
 * With null nothing is rendered: closing unmounts the card, which drops its status and removes the
 * body's `handover` mark.
 */
export function DragCardLayer() {
  const card = useObservable(dragCard);
  return card && <Card card={card} />;
}
