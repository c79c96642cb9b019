/** The place from the left among sixteen digits, which a spreadsheet can just hold: four groups of four. */
const GROUPS = ['조', '억', '만', ''];
const PLACES = ['천', '백', '십', ''];

/**
 * A cell's amount in the words of an official document, as a formula that follows the amount: 12,345 is
 * 일금일만이천삼백사십오원정. Only functions that every spreadsheet computes alike: the number formats for Korean
 * numerals differ from program to program.
 */
export function wonInWords(cell: string): string {
  const digits = `TEXT(INT(ABS(${cell})),"${'0'.repeat(16)}")`;
  const groups = GROUPS.map((name, group) => {
    const start = 1 + 4 * group;
    const words = PLACES.map(
      (place, at) => `MID("영일이삼사오육칠팔구",MID(${digits},${start + at},1)+1,1)&"${place}"`,
    );
    return `IF(MID(${digits},${start},4)="0000","",${words.join('&')}&"${name}")`;
  });
  // 영천이백영십영 is 이백.
  const words = ['영천', '영백', '영십', '영'].reduce(
    (text, zero) => `SUBSTITUTE(${text},"${zero}","")`,
    groups.join('&'),
  );
  return `"일금"&IF(${cell}<0,"(-) ","")&IF(ABS(${cell})<1,"영",${words})&"원정"`;
}
