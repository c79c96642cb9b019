/** A phone's ways to pass on a finished file. */
import './handover.css';
import { useEffect, useMemo } from 'preact/hooks';
import { showToast } from '../core/toast';
import {
  Button,
  copyTextSafe,
  copyWithFeedback,
  Icon,
  offerDownload,
  quietEmoji,
  useClosing,
  useObservable,
} from '../ui';
import { closeMobileKakaoShareSheet, type ShareSheetRequest, shareSheet, useRoomBeside } from './handover';
import { sizeLabel, withoutExtension } from './names';
import { copyHtmlAsKakaoImage } from './share-image';
import { canShareFile, shareFile } from './system-share';

/**
 * Closes the sheet only after 'shared'. After a cancel or a second failure it stays open, so that
 * saving remains within reach.
 */
async function send(file: File, title: string, coverMsg: string) {
  let outcome = await shareFile(file, title, coverMsg);
  // Some apps take a file only without a text.
  if (outcome === 'failed') outcome = await shareFile(file, title);
  if (outcome === 'failed')
    showToast('이 브라우저에서는 바로 공유가 제한되어 [📥 파일 저장] 후 카톡에 첨부해 주세요.', 'warn');
  if (outcome !== 'shared') return;
  closeMobileKakaoShareSheet();
  showToast('💬 카카오톡 공유가 완료되었습니다!', 'success');
}

function Preview({ picture }: { picture: Blob }) {
  // One address for each picture: without the memo every render would create another, and each
  // holds its picture in memory until it is revoked.
  const address = useMemo(() => URL.createObjectURL(picture), [picture]);
  // Runs when the address changes or the preview goes away; revoking sooner could break the image
  // on show.
  useEffect(() => () => URL.revokeObjectURL(address), [address]);
  return (
    <>
      <img src={address} alt="보낼 문서" />
      <p class="hint">{quietEmoji('💡 위 이미지를 꾹 눌러 저장·복사할 수도 있습니다')}</p>
    </>
  );
}

/**
 * For saving, `blob` or `file` will do, as the one falls back on the other, but direct sending
 * needs `file`. With neither, the save button is disabled.
 */
function Sheet(request: ShareSheetRequest) {
  const {
    file,
    blob = file,
    fileName = '문서.pdf',
    kind = 'pdf',
    coverMsg = '',
    html,
    landscape = false,
  } = request;
  const title = withoutExtension(fileName);
  useRoomBeside('sheet');
  useClosing(closeMobileKakaoShareSheet);

  async function save() {
    if (!blob) return;
    offerDownload(fileName, blob, blob.type);
    // Copied quietly: the toast speaks of the file alone, whether or not this worked.
    if (coverMsg) await copyTextSafe(coverMsg);
    showToast(`📥 [${fileName}] 저장을 시작했습니다!`, 'success');
  }
  function sendAsPicture(source: string) {
    // Closed first, because on a phone the picture may open this sheet again with its own request,
    // and closing afterwards would take that one away.
    closeMobileKakaoShareSheet();
    return copyHtmlAsKakaoImage(source, title, { landscape });
  }
  // Offered where there is no PDF source to draw a picture from. A request without a message gets
  // a line with the file's name.
  const copyMessage = () =>
    copyWithFeedback(coverMsg || `[${fileName}] 전달드립니다.`, { toast: '📋 안내 문구가 복사되었습니다!' });

  return (
    <div class="handover" role="dialog" aria-label="공유">
      <header>
        <strong>
          {kind === 'image'
            ? quietEmoji('🖼️ 고화질 이미지 공유 준비 완료')
            : quietEmoji('💬 카카오톡 PDF 공유 준비 완료')}
        </strong>
        <Button icon="✕" title="닫기" onClick={() => closeMobileKakaoShareSheet()} />
      </header>
      <p class="shared-file">
        <Icon emoji="📄" /> {fileName} {blob && <small>({sizeLabel(blob.size)})</small>}
      </p>
      {kind === 'image' && blob && <Preview picture={blob} />}
      {file && canShareFile(file) && (
        <Button class="send-now" onClick={() => send(file, title, coverMsg)}>
          💬 지금 바로 카카오톡으로 보내기
        </Button>
      )}
      <footer>
        <Button disabled={!blob} onClick={save}>
          📥 파일 저장
        </Button>
        {kind === 'pdf' && html ? (
          <Button onClick={() => sendAsPicture(html)}>🖼️ 이미지로 보내기</Button>
        ) : (
          <Button onClick={copyMessage}>📋 문구 복사</Button>
        )}
      </footer>
      <p class="hint">
        {file && canShareFile(file)
          ? quietEmoji(
              '💡 휴대폰에서 위 노란 버튼을 누르면 공유 창이 즉시 열리며 카카오톡을 선택해 바로 전송할 수 있습니다.',
            )
          : quietEmoji('💡 [📥 파일 저장] 후 카톡에 첨부해 주세요.')}
      </p>
    </div>
  );
}

/**
 * `Sheet` is mounted only while there is a request, so its hooks start and end with it. The click
 * handler closes only when the layer itself was hit: a tap on a button inside bubbles up with
 * another `target` and leaves the sheet open.
 */
export function ShareSheetLayer() {
  const request = useObservable(shareSheet);
  return (
    request && (
      <div
        id="mobile-kakao-share-sheet"
        onClick={(tap) => void (tap.target === tap.currentTarget && closeMobileKakaoShareSheet())}
      >
        <Sheet {...request} />
      </div>
    )
  );
}
