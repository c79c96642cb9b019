/** Cities and quarters. People say where a shop is without its 시, 구 or 동: 수원, 역삼, 연남동. */

/** Those that are other words as well are left out: 방학, 예산, 삼성. */
const NAMES = new Set(
  `
    서울 강남 서초 송파 강동 강서 양천 구로 금천 영등포 동작 관악 마포 서대문 은평 종로 용산 성동 광진 동대문 중랑 성북 강북
    도봉 노원 역삼 논현 신사 압구정 청담 대치 도곡 개포 수서 세곡 반포 잠원 방배 양재 내곡 잠실 가락 문정 거여 마천 오금 방이
    석촌 신대방 천호 성내 길동 둔촌 암사 명일 고덕 상일 화곡 등촌 가양 마곡 목동 신월 신도림 개봉 고척 가산 독산 여의도 당산 문래
    신길 대림 노량진 상도 흑석 사당 봉천 신림 합정 망원 서교 연남 홍대 상암 공덕 아현 신촌 연희 홍제 홍은 응암 녹번 불광
    연신내 갈현 역촌 수색 광화문 명동 을지로 충무로 종각 혜화 대학로 이태원 한남 이촌 후암 성수 왕십리 행당 금호 옥수 마장
    건대 자양 구의 중곡 군자 청량리 회기 휘경 이문 전농 답십리 면목 상봉 망우 신내 돈암 길음 정릉 종암 안암 장위 미아 수유
    쌍문 창동 상계 중계 하계 공릉 월계
    경기 수원 성남 분당 판교 용인 수지 기흥 죽전 안양 평촌 부천 광명 안산 시흥 군포 산본 의왕 과천 하남 미사 위례 남양주 별내
    구리 의정부 양주 동두천 포천 고양 일산 파주 운정 김포 화성 동탄 오산 평택 안성 이천 여주 양평 가평 연천 광교 영통 인계
    서현 야탑 모란 인천 송도 부평 계양 청라 검단 주안 구월 강화
    부산 대구 광주 대전 울산 세종 제주 서귀포 강원 춘천 원주 강릉 속초 삼척 태백 홍천 횡성 충북 충남 청주 충주 제천 진천 오송
    오창 천안 아산 서산 당진 공주 논산 홍성 전북 전남 전주 군산 익산 정읍 남원 김제 목포 여수 순천 나주 광양 경북 경남 포항
    경주 구미 김천 안동 영주 영천 상주 문경 경산 칠곡 창원 마산 진해 진주 통영 김해 밀양 거제 해운대 광안리 동래 기장 둔산 유성
  `
    .trim()
    .split(/\s+/),
);

export const isDistrict = (word: string) =>
  NAMES.has(word.replace(/(?<=..)[시군구역]$/, '')) ||
  /^[가-힣]{2,3}\d?(?:(?<!냉)동|읍|면|지구|공단|산단|도시)$/.test(word);

/** How many of the first words only tell where: two of "부천 상동 하나약국". Alone, 상동 may be anything. */
export function districtsBefore(words: readonly string[]): number {
  const at = words.findIndex(
    (word, i) => !isDistrict(word) && !(i > 0 && /^[가-힣]\d?(?:동|읍|면)$/.test(word)),
  );
  return at < 0 ? words.length : at;
}
