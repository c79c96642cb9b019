/**
 * What a release is: the program's own files, signed. The release script makes it and the host checks it
 * before anything is written, since these files are the program itself.
 */
import crypto from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import type { FileMap, OtaRelease } from '../channels';
import { withPatience } from '../store/safe-file';
import { cmpOtaSemver } from './version';

export const PAGE_FILES = ['src/index.html', 'src/app.js', 'src/styles.css'];
/** The running process goes on with the code that it has loaded, so a change of these needs a restart. */
export const HOST_FILES = ['main.js', 'bridge.js'];
/**
 * What a release may replace, and nothing else.
 * @public The release script loads it from the built module.
 */
export const RELEASE_FILES = [...PAGE_FILES, ...HOST_FILES, '누브라AI비서_사용설명서.html'];

/** The same text for the same files, in whatever order a server or a database hands them out. */
const signedText = (version: string, files: FileMap) =>
  Buffer.from(
    JSON.stringify([
      version,
      Object.keys(files)
        .sort()
        .map((name) => [name, files[name]]),
    ]),
  );

export const signRelease = (version: string, files: FileMap, privateKey: string) =>
  crypto.sign(null, signedText(version, files), privateKey).toString('base64');

const isSigned = ({ version, signature }: OtaRelease, files: FileMap, publicKey: string) =>
  typeof signature === 'string' &&
  crypto.verify(null, signedText(version, files), publicKey, Buffer.from(signature, 'base64'));

const readText = (file: string) => (fs.existsSync(file) ? fs.readFileSync(file, 'utf8') : undefined);

export function readFiles(appDir: string, names: string[]): FileMap {
  const texts = names.map((name) => [name, readText(path.join(appDir, name))] as const);
  return Object.fromEntries(texts.filter((entry): entry is [string, string] => entry[1] !== undefined));
}

/**
 * Replaces all of the files or none. The new ones lie complete beside the old ones before the first is
 * replaced, and a failure after that brings the old ones back.
 */
function replaceFiles(appDir: string, texts: FileMap): void {
  // Several PCs may run the program from one shared folder, and all of them hear of a release at once.
  const mark = crypto.randomUUID();
  const files = Object.entries(texts).map(([name, text]) => {
    const file = path.join(appDir, name);
    return { file, text, fresh: `${file}.${mark}.new`, old: `${file}.${mark}.old` };
  });
  const cleanUp = () => {
    for (const { fresh, old } of files) {
      fs.rmSync(fresh, { force: true });
      fs.rmSync(old, { force: true });
    }
  };
  const replaced: typeof files = [];
  try {
    for (const { file, text, fresh, old } of files) {
      fs.mkdirSync(path.dirname(file), { recursive: true });
      if (fs.existsSync(file)) fs.copyFileSync(file, old);
      fs.writeFileSync(fresh, text, { flush: true });
    }
    for (const entry of files) {
      withPatience(() => fs.renameSync(entry.fresh, entry.file));
      replaced.push(entry);
    }
  } catch (error) {
    for (const { file, old } of replaced) {
      if (fs.existsSync(old)) withPatience(() => fs.renameSync(old, file));
      else fs.rmSync(file);
    }
    cleanUp();
    throw error;
  }
  cleanUp();
}

const MANIFEST = 'package.json';

/** The version of the files on disk. */
export function installedVersion(appDir: string): string {
  try {
    const { version } = JSON.parse(fs.readFileSync(path.join(appDir, MANIFEST), 'utf8'));
    return String(version ?? '').trim() || '1.0.0';
  } catch {
    return '1.0.0';
  }
}

/** Writes a release into the program's folder; says how many files it wrote and whether the host's changed. */
export function applyRelease(appDir: string, release: OtaRelease, publicKey: string) {
  if (typeof release !== 'object' || !release?.version)
    throw new Error('유효하지 않은 업데이트 데이터입니다.');
  if (!publicKey) throw new Error('이 프로그램에는 업데이트를 확인할 공개 키가 없어 적용할 수 없습니다.');
  const files = release.files_json ?? release.files ?? {};
  if (!isSigned(release, files, publicKey)) {
    throw new Error('업데이트 파일의 서명이 맞지 않아 적용하지 않았습니다.');
  }
  const version = release.version.trim();
  if (cmpOtaSemver(version, installedVersion(appDir)) < 0) {
    throw new Error('설치된 버전보다 오래된 업데이트라서 적용하지 않았습니다.');
  }
  const texts = Object.fromEntries(
    Object.entries(files)
      .map(([name, text]) => [name.replaceAll('\\', '/'), text] as const)
      .filter(
        ([name, text]) => RELEASE_FILES.includes(name) && typeof text === 'string' && text.length >= 20,
      ),
  );
  const current = readFiles(appDir, HOST_FILES);
  const hostChanged = HOST_FILES.some((name) => name in texts && texts[name] !== current[name]);
  const manifest = JSON.parse(fs.readFileSync(path.join(appDir, MANIFEST), 'utf8'));
  // Last, so that a program that was cut off on the way still counts as old and is updated again.
  replaceFiles(appDir, { ...texts, [MANIFEST]: `${JSON.stringify({ ...manifest, version }, null, 2)}\n` });
  return { updatedCount: Object.keys(texts).length, version: release.version, hostChanged };
}
