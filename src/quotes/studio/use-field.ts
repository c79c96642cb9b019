import { useObservable } from '../../ui';
import { type StudioForm, studioDraft } from './draft';

/** Value and `onChange` of one field. The component is redrawn when that field changes. */
export function useField<K extends keyof StudioForm>(key: K) {
  useObservable(studioDraft, (form) => form[key]);
  return studioDraft.bind(key);
}
