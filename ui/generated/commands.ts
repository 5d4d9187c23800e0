// What pages may ask of the core, and what it tells them. Printed by `build/bin/quorva-host --types`; not
// edited by hand. A record has two types where pages may send it otherwise than they receive it: what may be
// left out of `SentRule` is surely there in `Rule`. A command without an `error` is refused with a text.

export type Json = null | boolean | number | string | Json[] | { [key: string]: Json };
export type None = Record<string, never>;

export interface Commands {
  can_self_update: { args: None; result: SelfUpdateCheck };
  cancel_sort_task: { args: { taskId: string; reason?: string | null }; result: null };
  chat_send_message: { args: { token: string; messages: ChatMessage[]; currentPage: string; pageContext?: string | null }; result: string };
  chat_send_message_stream: { args: { token: string; messages: ChatMessage[]; currentPage: string; pageContext?: string | null }; result: null };
  delete_chat_session: { args: { conversationId: string }; result: null };
  encrypt_database_cmd: { args: None; result: null };
  get_autostart: { args: None; result: boolean };
  get_chat_conversation: { args: { conversationId: string }; result: StoredChatMessage[] };
  get_chat_history: { args: { limit?: number | null; offset?: number | null }; result: ChatConversationSummary[] };
  get_install_location: { args: None; result: InstallLocation };
  get_ollama_tokens_per_sec: { args: None; result: number | null };
  get_os_info: { args: None; result: OsInfo };
  get_password_reset_url: { args: None; result: string };
  get_setting: { args: { key: string }; result: string | null };
  get_watcher_status: { args: None; result: WatcherStatus };
  is_app_store_build: { args: None; result: boolean };
  is_database_encrypted: { args: None; result: boolean };
  list_backups: { args: None; result: BackupList };
  move_to_applications: { args: None; result: null };
  open_disk_access_settings: { args: None; result: null };
  open_url: { args: { url: string }; result: null };
  "plugin:app|version": { args: None; result: string };
  "plugin:deep-link|get_current": { args: None; result: string[] };
  "plugin:dialog|open": { args: { title: string; directory?: boolean | null; multiple?: boolean | null; defaultPath?: string | null }; result: string[] };
  "plugin:path|resolve_directory": { args: { directory: string }; result: string };
  "plugin:window|hide": { args: { window: string }; result: null };
  "plugin:window|start_dragging": { args: { window: string }; result: null };
  relaunch_for_update: { args: None; result: null };
  restore_from_backup: { args: { sessionId: string }; result: BackupRestoreReport };
  save_chat_session: { args: { conversationId: string; title: string; pagePath?: string | null; messages: ChatMessage[] }; result: null };
  save_setting: { args: { key: string; value: string }; result: null };
  select_directory: { args: { defaultPath?: string | null; title?: string | null }; result: string };
  set_autostart: { args: { enabled: boolean }; result: boolean };
  set_cloud_provider_token: { args: { token: string; refreshToken?: string | null }; result: null };
  trial_count_files: { args: { taskId: string }; result: number };
}

export interface Events {
  "chat-done": string | null;
  "chat-error": string;
  "chat-token": string;
  "sort-progress": SortProgress;
  "trial-count-progress": TrialCountProgress;
}

export interface BackupList {
  backups: BackupListEntry[];
}

export interface BackupListEntry {
  file_count: number;
  folder_path: string;
  kind: string;
  session_id: string;
  timestamp: string;
  zip_size_bytes: number;
}

export interface BackupRestoreReport {
  errors: string[];
  files_identical: number;
  files_kept_alongside: number;
  files_restored: number;
  session_id: string;
  status_message: string;
}

export interface ChatConversationSummary {
  id: string;
  title: string;
  pagePath: string | null;
  messageCount: number;
  createdAt: string;
  updatedAt: string;
}

export interface ChatMessage {
  role: string;
  content: string;
}

export interface InstallLocation {
  shouldOfferMove: boolean;
  kind: string;
  appPath: string;
  translocated: boolean;
}

export interface OsInfo {
  os: string;
  version: string;
  arch: string;
}

export interface PlannedFile {
  file: string;
  target: string;
}

export interface SelfUpdateCheck {
  viable: boolean;
  reason: string | null;
  appPath: string;
}

export interface SortProgress {
  filesProcessed: number;
  totalFiles: number;
  status: string;
  currentFile?: string;
  currentTarget?: string;
  feed?: PlannedFile[];
  feedAt?: number;
  feedCut?: number;
  currentBatch?: number;
  totalBatches?: number;
  skipped?: number;
  phase?: string;
  bytesProcessed?: number;
  totalBytes?: number;
  taskId?: string;
}

export interface StoredChatMessage {
  id: string;
  role: string;
  content: string;
  createdAt: string;
}

export interface TrialCountProgress {
  taskId: string;
  files: number;
  folder: string;
}

export interface WatcherStatus {
  active_spaces: number;
  queue_depth: number;
  currently_indexing: string | null;
  files_indexed_since_launch: number;
  events_dropped_since_launch: number;
}
