/** The rows of the sample project: section, then analyses or materials with their quantities. */
import type { SectionType } from '../model/types';

/**
 * A section as it is written by hand, with its rows still one block of text.
 */
export interface SampleSection {
  /**
   * Text, not a number, because the leading zero belongs to it. The codes here have four digits or
   * six.
   */
  code: string;
  name: string;
  secType: SectionType;
  /**
   * One row a line: name, slash, specification, then the quantity after the last space. In '석고보드
   * 2겹 벽체/경량틀, 양면, 글라스울 62.8' only 62.8 is the quantity; the other spaces and commas belong to the
   * text.
   */
  rows: string;
}

/**
 * The names follow the form that fullName builds, so a changed specification in the price tables
 * has to be changed here as well. The last section has no rows, which is valid: empty text gives
 * no records.
 */
export const SAMPLE: SampleSection[] = [
  {
    code: '010101',
    name: '가설공사',
    secType: 'normal',
    rows: `
      이동식 비계 사용/2단, 1개월 이내 180
      바닥 보양/부직포 210
      건축물 현장정리/리모델링 210
      준공 청소/내부 210`,
  },
  {
    code: '010102',
    name: '철거공사',
    secType: 'normal',
    rows: `
      석고보드 벽체 철거/양면, 경량틀 포함 46.5
      천장 철거/텍스, 틀 포함 210
      바닥재 철거/데코타일·장판 185
      타일 철거/벽·바닥 38.4
      기존 간판 철거/H=5M 이하 7.2`,
  },
  {
    code: '010103',
    name: '목공사 및 수장공사',
    secType: 'normal',
    rows: `
      석고보드 2겹 벽체/경량틀, 양면, 글라스울 62.8
      석고보드 천장/경량틀 포함, 1겹 96
      천장 텍스 마감/경량틀 포함 114
      자작합판 마감/벽, T=15 24.5
      강마루 깔기/T=7.5 142
      데코타일 깔기/T=3.0 43
      걸레받이 설치/H=80 118
      벽 도배/합지벽지 236`,
  },
  {
    code: '010104',
    name: '금속·창호·유리공사',
    secType: 'normal',
    rows: `
      PVC 이중창 설치/225MM 21.6
      강화유리 설치/T=12, 프레임 별도 8.4
      방화문 설치/900×2100 2
      목문 설치/ABS, 900×2100 6
      잡철물 제작·설치/간단 5.5`,
  },
  {
    code: '010105',
    name: '도장·부대공사',
    secType: 'normal',
    rows: `
      석고보드면 도장/퍼티 포함, 2회 208
      수성페인트 도장/외벽, 2회 164
      벽 타일 붙임/도기질 300×600 32.6
      바닥 타일 붙임/자기질 300×300 11.8
      양변기 설치/투피스 4
      세면기 설치/반다리형 4
      채널 간판 글자/알루미늄, LED, H=500 7
      간판 프레임 제작·설치/알루미늄 100각 6.4`,
  },
  {
    code: '0102',
    name: '안전관리비',
    secType: 'safety',
    rows: `
      안전 표지판/600×900 6
      안전모/ABS 10
      소화기/분말 3.3KG 4`,
  },
  {
    code: '0103',
    name: '관급자재비',
    secType: 'gov_mat',
    rows: `
      LED 평판등/50W, 1285×320 38
      시멘트/40KG 45`,
  },
  {
    code: '0104',
    name: '건설폐기물처리비',
    secType: 'waste',
    rows: `
      혼합건설폐기물 처리/불연성, 상차 후 6.2
      폐기물 상차 및 운반/30KM 이내 6.2`,
  },
  { code: '0105', name: '작업부산물', secType: 'byproduct', rows: '' },
];
