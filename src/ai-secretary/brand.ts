/** The assistant's name, on screen and before a model. */
export const BRAND_NAME = '누브라 AI 비서';
