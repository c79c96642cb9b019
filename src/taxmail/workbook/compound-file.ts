/** The container of an .xls file: a Compound File Binary of version 3 ([MS-CFB]) with a single stream. */
import { BinWriter } from './bin-writer';

const SIGNATURE = [0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1];
const SECTOR_BYTES = 512;
const FAT_ENTRIES_PER_SECTOR = SECTOR_BYTES / 4;
const HEADER_FAT_SLOTS = 109;
/** A shorter stream would have to live in a mini stream; padding it is simpler. */
const MINI_STREAM_CUTOFF = 4096;

const FAT_SECTOR = 0xfffffffd;
const END_OF_CHAIN = 0xfffffffe;
const NONE = 0xffffffff;

const STREAM = 2;
const ROOT_STORAGE = 5;
const BLACK = 1;

/** What the FAT sectors listed in the header can address, less themselves and the directory. */
export const MAX_STREAM_BYTES = (HEADER_FAT_SLOTS * (FAT_ENTRIES_PER_SECTOR - 1) - 1) * SECTOR_BYTES;

const offsetOf = (sector: number) => (sector + 1) * SECTOR_BYTES;

function writeHeader(out: BinWriter, directorySector: number, fatSectors: number): void {
  out.bytes(SIGNATURE).padTo(24);
  out.u16(0x003e).u16(3).u16(0xfffe); // minor and major version, byte order
  out.u16(9).u16(6).padTo(44); // sector and mini sector size, as powers of two
  out.u32(fatSectors).u32(directorySector).u32(0).u32(MINI_STREAM_CUTOFF);
  out.u32(END_OF_CHAIN).u32(0); // no mini FAT
  out.u32(END_OF_CHAIN).u32(0); // no DIFAT sectors
  for (let slot = 0; slot < HEADER_FAT_SLOTS; slot++) {
    out.u32(slot < fatSectors ? directorySector + 1 + slot : NONE);
  }
}

function writeDirEntry(
  out: BinWriter,
  entry: { name: string; type: number; child: number; firstSector: number; size: number },
): void {
  const start = out.len;
  out.utf16le(entry.name).padTo(start + 64);
  out.u16((entry.name.length + 1) * 2);
  out.u8(entry.type).u8(BLACK).u32(NONE).u32(NONE).u32(entry.child);
  out.padTo(start + 116);
  out.u32(entry.firstSector).u32(entry.size).u32(0);
}

function writeFat(out: BinWriter, streamSectors: number, fatSectors: number): void {
  const end = out.len + fatSectors * SECTOR_BYTES;
  for (let next = 1; next < streamSectors; next++) out.u32(next);
  out.u32(END_OF_CHAIN).u32(END_OF_CHAIN); // of the stream and of the directory
  for (let sector = 0; sector < fatSectors; sector++) out.u32(FAT_SECTOR);
  while (out.len < end) out.u32(NONE);
}

/** Header, stream, one directory sector and the FAT. The stream holds at most `MAX_STREAM_BYTES`. */
export function buildCompoundFile(name: string, stream: Uint8Array): Uint8Array<ArrayBuffer> {
  const size = Math.max(MINI_STREAM_CUTOFF, stream.length);
  const streamSectors = Math.ceil(size / SECTOR_BYTES);
  // Every FAT sector spends one of its entries on itself.
  const fatSectors = Math.ceil((streamSectors + 1) / (FAT_ENTRIES_PER_SECTOR - 1));

  const out = new BinWriter(offsetOf(streamSectors + 1 + fatSectors));
  writeHeader(out, streamSectors, fatSectors);
  out.bytes(stream).padTo(offsetOf(streamSectors));
  writeDirEntry(out, {
    name: 'Root Entry',
    type: ROOT_STORAGE,
    child: 1,
    firstSector: END_OF_CHAIN,
    size: 0,
  });
  writeDirEntry(out, { name, type: STREAM, child: NONE, firstSector: 0, size });
  out.padTo(offsetOf(streamSectors + 1));
  writeFat(out, streamSectors, fatSectors);
  return out.buf;
}
