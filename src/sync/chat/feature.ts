/** The chat of the team: texts and voice notes. Messages are received from the start of the app. */
export { closeTeamChatPanel, openTeamChatPanel, sendChatText, showChat as start } from './chat-panel';
export { playChatAudio } from './voice-player';
export { cancelChatRecord, stopChatRecord, toggleChatRecord } from './voice-recorder';
