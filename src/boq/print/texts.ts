/** 2026-03-05 as 2026년 03월. */
export const yearAndMonth = (date: string) => `${date.slice(0, 7).replace('-', '년 ')}월`;
