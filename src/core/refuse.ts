import { showToast, type ToastKind } from './toast';

/** Says why something isn't done. Its `false` is the answer to whoever has asked for it. */
export function refuse(reason: string, kind: ToastKind = 'warn'): false {
  showToast(reason, kind);
  return false;
}
