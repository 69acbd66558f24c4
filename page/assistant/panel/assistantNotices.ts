/** What the assistant sends to the outside, for the panel and the settings. */
export const assistantDataNotice =
  'The assistant sends your messages, and the names and structure of the open model (networks, nodes, their states and links, and the expressions that define them) as it needs them, to the model you choose, through OpenRouter. It never sends calculation results unless you ask it to explain them and agree each time, and then only a short summary of the nodes you name. Some free models keep or publish what they receive.';

export const DESKTOP_ONLY = 'The assistant works in the desktop app.';
