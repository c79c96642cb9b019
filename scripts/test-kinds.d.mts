export type TestKind = 'machines' | 'tours' | 'pages' | 'node';
export function testFiles(): string[];
export function kindOf(test: string): TestKind;
export function sharesProcess(test: string): boolean;
