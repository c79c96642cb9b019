/*
 * Checks that the path reaches PowerShell only through an environment variable, so the encoded
 * script is identical for both file names.
 */
import { expect, it } from 'vitest';
import { clipboardFileCommand } from './file-clipboard';

it('hands a file to PowerShell as data, whatever the file is called', () => {
  const plain = clipboardFileCommand('C:\\문서\\견적서.pdf', { SystemRoot: 'D:\\Windows' });
  const hostile = `C:\\문서\\'; Remove-Item D:\\ -Recurse; "$(calc)" \`.pdf`;
  const command = clipboardFileCommand(hostile, { SystemRoot: 'D:\\Windows' });
  expect(command.program).toBe('D:\\Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe');
  expect(command.args).toEqual(plain.args);
  const script = Buffer.from(command.args.at(-1) ?? '', 'base64').toString('utf16le');
  // The variable's name is taken from the decoded script, so script and environment have to agree
  // on it.
  const [, variable = ''] = /\$files\.Add\(\$env:(\w+)\)/.exec(script) ?? [];
  expect(command.env).toEqual({ SystemRoot: 'D:\\Windows', [variable]: hostile });
});
