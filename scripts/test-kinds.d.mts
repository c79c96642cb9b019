/**
 * Types the plain JavaScript of test-kinds.mjs for TypeScript callers; change both together.
 */
export type TestKind = 'machines' | 'pages' | 'node';
export function testFiles(): string[];
export function kindOf(test: string): TestKind;
export function isTour(test: string): boolean;
export function sharesProcess(test: string): boolean;
