import { showToast } from '../../core/toast';
import { addPhotos, photoCount } from './photos';

const isImage = (file: File) => file.type.startsWith('image/');

export async function attachChosenFiles(files: readonly File[]) {
  const added = await addPhotos(files.filter(isImage));
  if (added) showToast(`📷 사진/이미지 ${added}장이 추가되었습니다! (총 ${photoCount()}장)`, 'success');
}
