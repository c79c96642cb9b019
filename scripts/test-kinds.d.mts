export function testFiles(): string[];
export function runsInNodeAlone(test: string): boolean;
