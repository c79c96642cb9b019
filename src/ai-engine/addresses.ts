/** Where the AI providers are. */
export const addresses = {
  geminiApi: 'https://generativelanguage.googleapis.com',
  vertexApi: 'https://aiplatform.googleapis.com',
  firebaseAiApi: 'https://firebasevertexai.googleapis.com',
  openAiApi: 'https://api.openai.com',
  anthropicApi: 'https://api.anthropic.com',
  googleKeyPage: 'https://aistudio.google.com/apikey',
  openAiPlatform: 'https://platform.openai.com',
  anthropicConsole: 'https://console.anthropic.com',
};
/** A model endpoint of the deployment's own, asked when nobody has a key or no provider answers. */
export const FB_AI_CONFIG = { apiKey: '', projectId: '', appId: '' };
