/** The words that agree to a card, or refuse it. */

export const YES_WORD = '(?:응응?|네네?|넵|넹|예|맞아요?|그래요?|좋아요?|오케이|ok|ㅇㅋ|ㅇㅇ)';
const CONFIRMS = new RegExp(
  `^(?:${YES_WORD}[\\s,]*)?(?:바로\\s*)?(?:반영|등록|추가|처리|기장|저장|진행|실행)(?:해\\s?주세요|해\\s?줘요?|해요?|하자|할게)?[.!?]*$`,
  'i',
);
/** A short approval of what was proposed, and nothing else. */
export const isBareApproval = (text: string) => CONFIRMS.test(text.trim());

const PLEASE = '\\s*(?:해\\s?주세요|해\\s?줘요?|해요?|하자|할게요?|주세요|줘요?|부탁\\S*)?';
export const YES = new RegExp(
  `^(?:${YES_WORD}?[\\s,]*(?:바로\\s*)?(?:등록|추가|저장|반영|확인|실행|진행|잡아|넣어|올려)${PLEASE}|${YES_WORD})[.!?~]*$`,
  'i',
);
export const BARE_YES = new RegExp(`^${YES_WORD}[.!?~]*$`, 'i');
/** 전부요, 다 받았어 */
export const ALL =
  /^(?:싹\s?)?(?:(?:전부|모두)\s)?(?:다|전부|전액|모두)\s?(?:요|이요|야|(?:받|들어|입금|보내|보냈|줬)\S*)?[.!~]*$/;
export const NO =
  /^(?:아[\s,.]+)?(?:아니[요야오다]?|아뇨|아냐)?[\s,]*(?:취소|아니[요야오다]?|아뇨|아냐|ㄴㄴ|안\s*해요?|그만|됐어요?|놔\s?둬요?|하지\s?마세요|하지\s?마)(?:\s?해\s?주세요|\s?해\s?줘|해)?[.!?~]*$/;

export const isYes = (text: string) => BARE_YES.test(text) || isBareApproval(text);
