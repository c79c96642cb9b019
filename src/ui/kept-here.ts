/** Stands by the lists that the firm has on this device alone (`firm-here` in core/device/stored.ts). */
export const KEPT_HERE = '이 기기에만 있고, 백업에 함께 담깁니다.';
