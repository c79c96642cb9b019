/**
 * The office's own cloud server.
 *
 *   npm run cloud [-- --port=18800 --data=FOLDER]
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { parseArgs } from 'node:util';
import { installPackages } from './setup.mjs';

installPackages();
const esbuild = await import('esbuild');

const root = path.resolve(import.meta.dirname, '..');
const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '18800' },
    data: { type: 'string', default: path.join(os.homedir(), 'nv_cloud') },
  },
});
const source = path.join(root, 'cloud/server/index.ts');
const outfile = path.join(root, 'node_modules/.cache/cloud.mjs');
const built = await esbuild.build({
  entryPoints: [source],
  write: false,
  bundle: true,
  platform: 'node',
  target: 'node20',
  format: 'esm',
  packages: 'external',
  // The SQL files are found beside the source.
  define: { 'import.meta.url': JSON.stringify(pathToFileURL(source).href) },
  logLevel: 'warning',
});
// In one step, because another cloud may be starting from the same file.
fs.mkdirSync(path.dirname(outfile), { recursive: true });
fs.writeFileSync(`${outfile}.${process.pid}`, built.outputFiles[0].text);
fs.renameSync(`${outfile}.${process.pid}`, outfile);

const { startCloud } = await import(pathToFileURL(outfile).href);
const port = Number(values.port);
const dataDir = path.resolve(values.data);
try {
  const cloud = await startCloud({ port, dataDir });
  const inOffice = Object.values(os.networkInterfaces())
    .flat()
    .filter((address) => address.family === 'IPv4' && !address.internal)
    .map(({ address }) => `http://${address}:${new URL(cloud.url).port}`);
  // A photo's address begins with the one that its PC has entered, so that it must work on every device.
  console.log(
    '누브라 AI 비서 클라우드가 켜졌습니다. 이 PC를 포함한 모든 기기에 같은 주소와 키를 넣으세요.\n',
  );
  for (const address of inOffice.length ? inOffice : [cloud.url]) console.log(`  주소  ${address}`);
  console.log(`  키    ${cloud.anonKey}\n`);
  // It opens every firm's data, so that it lies in a file of the operator's and not in a window or a log.
  const keyFile = path.join(dataDir, 'operator-key.txt');
  fs.writeFileSync(keyFile, `${cloud.serviceKey}\n`, { mode: 0o600 });
  console.log(`자료 폴더: ${dataDir}\n넣는 방법: docs/cloud.md\n`);
  console.log(`운영자 키: ${keyFile}\n(쪽지·공지·배너를 올릴 때만 씁니다. 남에게 주지 마세요.)\n`);
  console.log('끄려면 Ctrl+C를 누르세요.');
  const stop = () => cloud.stop().then(() => process.exit());
  process.once('SIGINT', stop);
  process.once('SIGTERM', stop);
} catch (error) {
  const reasons = {
    EADDRINUSE: `${port}번 포트를 다른 프로그램이 쓰고 있습니다.`,
    ERR_SOCKET_BAD_PORT: '--port에는 0부터 65535까지의 숫자를 쓰세요.',
  };
  console.error(`클라우드를 켜지 못했습니다: ${reasons[error.code] ?? error.message}`);
  process.exitCode = 1;
}
