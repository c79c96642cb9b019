import { type BinWriter, RECORD_HEADER_BYTES } from './bin-writer';
import { RECORD, UTF16_TEXT } from './records';

const MAX_RECORD_BODY = 8224;
const TEXT_HEADER_BYTES = 3;

/** The workbook's texts, each once, and the index (EXTSST) by which a reader finds every n-th of them. */
export function writeSharedStrings(out: BinWriter, texts: readonly string[], cellCount: number): void {
  const bucketSize = Math.max(8, Math.ceil(texts.length / 128));
  const buckets: { offset: number; inRecord: number }[] = [];

  let record = out.openRecord(RECORD.SST);
  const freeBytes = () => record + RECORD_HEADER_BYTES + MAX_RECORD_BODY - out.len;
  const continueRecord = () => {
    out.closeRecord(record);
    record = out.openRecord(RECORD.CONTINUE);
  };

  out.u32(cellCount).u32(texts.length);
  texts.forEach((text, index) => {
    // A text's header must share its record with the first character.
    if (freeBytes() < TEXT_HEADER_BYTES + (text ? 2 : 0)) continueRecord();
    if (index % bucketSize === 0) buckets.push({ offset: out.len, inRecord: out.len - record });
    out.u16(text.length).u8(UTF16_TEXT);

    let rest = text;
    while (rest.length * 2 > freeBytes()) {
      const fitting = Math.floor(freeBytes() / 2);
      out.utf16le(rest.slice(0, fitting));
      rest = rest.slice(fitting);
      continueRecord();
      // Only a text that was cut repeats its option byte.
      out.u8(UTF16_TEXT);
    }
    out.utf16le(rest);
  });
  out.closeRecord(record);

  out.rec(RECORD.EXTSST, () => {
    out.u16(bucketSize);
    for (const { offset, inRecord } of buckets) out.u32(offset).u16(inRecord).u16(0);
  });
}
