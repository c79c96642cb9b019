/*
 * Fetches a chat picture and hands it over for saving: to the host's `saveImageFile` where the
 * bridge has one, otherwise as a browser download. A fetch or a host save that fails ends in a
 * warning and a toast.
 */
import { command } from '../../../core/command';
import { readFileAsDataUrl } from '../../../core/device/images';
import { fetchWithTimeout } from '../../../core/fetch';
import { hostBridge } from '../../../core/host';
import { showToast } from '../../../core/toast';
import { offerDownload } from '../../../ui';

/** "채팅사진_AB팀_2025.03.07.webp" */
const sharedFileName = (sender: string, day: string, type = 'image/webp') => {
  // Drops all but Hangul syllables, Latin letters, digits, "_" and "-": "AB 팀!" becomes "AB팀".
  const name = (sender || '멤버').replace(/[^가-힣\w-]/g, '');
  const ending = type.replace(/^image\//, '').replace('jpeg', 'jpg');
  return `채팅사진_${name}_${day.replace(/\s/g, '') || 'img'}.${ending}`;
};

/** Saves a shared picture as it was sent. */
export const downloadChatAttachmentImg = command(
  'downloadChatAttachmentImg',
  async (source: string, sender: string, day: string): Promise<void> => {
    try {
      const answer = await fetchWithTimeout(source, {}, 60_000);
      // `fetch` doesn't reject on a status such as 404, whose body would otherwise be saved as the
      // picture.
      if (!answer.ok) throw new Error(`${answer.status}`);
      const picture = await answer.blob();
      const name = sharedFileName(sender, day, picture.type);
      const save = hostBridge()?.saveImageFile;
      if (!save) return offerDownload(name, picture, picture.type);
      const reply = await save({ dataUrl: await readFileAsDataUrl(picture), defaultName: name });
      // Closing the save dialog is a choice, not a failure, and shows no toast.
      if (!reply.ok && !reply.canceled) throw new Error(reply.error);
    } catch (error) {
      console.warn('[chat picture]', error);
      showToast('사진을 저장하지 못했습니다. 인터넷 연결을 확인해 주세요.', 'error');
    }
  },
);
