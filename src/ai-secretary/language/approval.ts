/** A short yes. */

export const YES_WORD = '(?:응응?|네네?|넵|넹|예|맞아요?|그래요?|좋아요?|오케이|ok|ㅇㅋ|ㅇㅇ)';
const CONFIRMS = new RegExp(
  `^(?:${YES_WORD}[\\s,]*)?(?:바로\\s*)?(?:반영|등록|추가|처리|기장|저장|진행|실행)(?:해\\s?주세요|해\\s?줘요?|해요?|하자|할게)?[.!?]*$`,
  'i',
);
/** A short approval of what was proposed, and nothing else. */
export const isBareApproval = (text: string) => CONFIRMS.test(text.trim());
