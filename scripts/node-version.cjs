/**
 * Loaded before every other script, in syntax that any Node.js reads: an older one would end in an error that says nothing of
 * its age.
 */
var manifest = require('../package.json');

var parts = process.versions.node.split('.').map(Number);
var isEnough = manifest.engines.node.split('||').some((range) => {
  var least = /(\D*)(\d+)\.(\d+)/.exec(range);
  var isSameMajor = parts[0] === Number(least[2]);
  if (isSameMajor) return parts[1] >= Number(least[3]);
  return least[1].indexOf('^') < 0 && parts[0] > Number(least[2]);
});
if (!isEnough) {
  console.error(
    'Node.js 22.12 이상이 필요합니다. 지금은 ' +
      process.version +
      '입니다. https://nodejs.org 에서 새 버전을 설치하세요.\n' +
      'Node.js 22.12 or later is needed; this is ' +
      process.version +
      '.',
  );
  process.exit(1);
}
