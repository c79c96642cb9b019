/** The printable book as one HTML page. It lies in `docs/`, and the build puts it beside the program. */
import { render } from 'preact-render-to-string';
import { available, type HasCommand, type Section } from '../../src/manual/cards';
import { ItemList } from '../../src/manual/items';
import { APPENDIX, type BookPage, CHAPTERS, COVER } from './pages';

/**
 * Section numbers pick the colour by remainder, so with four entries the fifth section (index 4, 4
 * % 4 = 0) is blue again.
 */
const ACCENTS = ['#2563eb', '#047857', '#b45309', '#7c3aed'];

/**
 * Inlined into the page, so the book needs no style sheet beside it. Each `.page` after the first
 * starts on new paper, headings and pictures hold on to what follows them, and no picture or list
 * row is cut in two. On the first page the 470px picture limit beats the 370px one, because its
 * selector is the more specific.
 */
const STYLE = `
* { box-sizing: border-box; margin: 0; padding: 0; }
body { color: #0f172a; font: 14.5px/1.7 Pretendard, 'Malgun Gothic', 'Apple SD Gothic Neo', 'Noto Sans KR', 'Noto Sans CJK KR', sans-serif; word-break: keep-all; }
.page { max-width: 794px; margin: 0 auto; padding: 32px 30px 0; }
.page + .page { break-before: page; }
.tag { color: #2563eb; font-size: 12px; font-weight: 700; letter-spacing: 0.12em; }
h1 { font-size: 28px; line-height: 1.35; letter-spacing: -0.02em; }
.page:first-child h1 { font-size: 36px; }
header { padding-bottom: 14px; border-bottom: 2px solid #0f172a; }
header p { color: #475569; }
section { margin-top: 24px; }
header, h2, img { break-after: avoid; }
img, li { break-inside: avoid; }
h2 { display: flex; align-items: center; gap: 10px; margin-bottom: 12px; font-size: 18px; }
h2 span { width: 28px; border-radius: 8px; color: #fff; font-size: 14px; line-height: 28px; text-align: center; }
img { display: block; max-width: 100%; max-height: 390px; margin: 0 auto 14px; border: 1px solid #cbd5e1; border-radius: 10px; }
section:first-of-type:not(:last-of-type) img { max-height: 370px; }
.page:first-child section:first-of-type img { max-height: 470px; }
ul { border: 1px solid #e2e8f0; border-radius: 10px; list-style: none; }
li { display: grid; grid-template-columns: 138px 1fr; gap: 10px; padding: 7px 14px; }
li + li { border-top: 1px solid #e2e8f0; }
code { padding: 1px 6px; border-radius: 5px; background: #eef2f7; font: inherit; font-size: 13px; font-weight: 600; white-space: nowrap; }
@media screen { .page { padding-bottom: 40px; } }
@media print { .page { padding: 0; } }
`;

export function bookHtml(hasCommand: HasCommand, hasPicture: (name: string) => boolean): string {
  // Drops the sections for which `available` gives nothing, then the pages left without a section.
  // The pages are copied, so the shared constants stay as they are.
  const existing = (pages: readonly BookPage[]) =>
    pages
      .map((page) => ({
        ...page,
        sections: page.sections.flatMap((each) => available(each, hasCommand) ?? []),
      }))
      .filter(({ sections }) => sections.length);
  // Tags are counted after the filtering, so a dropped chapter leaves no gap. The count starts at
  // 2 because the untagged cover stands first: index 0 becomes `PART 02`, index 9 `PART 11`.
  // Appendix pages get no tag.
  const pages: (BookPage & { tag?: string })[] = [
    ...existing([COVER]),
    ...existing(CHAPTERS).map((page, i) => ({ ...page, tag: `PART ${String(i + 2).padStart(2, '0')}` })),
    ...existing(APPENDIX),
  ];
  const sections = pages.flatMap((page) => page.sections);

  const numbered = (section: Section) => {
    const { title, picture, items } = section;
    // Found by identity, so this must be the very object that `pages` holds; a copy would give -1
    // and show as number 0. Numbers run on through the whole book.
    const index = sections.indexOf(section);
    return (
      <section key={title}>
        <h2>
          <span style={{ background: ACCENTS[index % ACCENTS.length] }}>{index + 1}</span>
          {title}
        </h2>
        {picture && hasPicture(picture) && (
          <img src={`../assets/manual-${picture}.webp`} alt={`${title} 화면`} />
        )}
        <ItemList items={items} />
      </section>
    );
  };

  const book = (
    <html lang="ko">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>{COVER.title}</title>
        <style dangerouslySetInnerHTML={{ __html: STYLE }} />
      </head>
      <body>
        {pages.map(({ tag, title, subtitle, sections }) => (
          <article key={title} class="page">
            <header>
              {tag && <div class="tag">{tag}</div>}
              <h1>{title}</h1>
              {subtitle && <p>{subtitle}</p>}
            </header>
            {sections.map(numbered)}
          </article>
        ))}
      </body>
    </html>
  );
  // Puts articles, sections and list items on lines of their own, so a changed sentence touches
  // one line of the written file. The `\b` keeps `<li` from matching a `<link`.
  const lines = render(book).replace(/<(article|section|li)\b/g, '\n$&');
  return `<!doctype html>\n<!-- Written by \`npm run manual\`. -->\n${lines}\n`;
}
