// What pages may ask of the core, and what it tells them. Printed by `build/bin/quorva-host --types`; not
// edited by hand. A record has two types where pages may send it otherwise than they receive it: what may be
// left out of `SentRule` is surely there in `Rule`. A command without an `error` is refused with a text.

export type Json = null | boolean | number | string | Json[] | { [key: string]: Json };
export type None = Record<string, never>;

// What the core says to people, beside its English text: a code out of `phrases` below, and what fills its braces.
// Where that text is another one than theirs, because other programs know it, it stands above as `Fixed`.
export type SaidPhrase = { code: PhraseCode; facts: { [name: string]: string | number | SaidPhrase } };
export type PhraseCode = keyof typeof phrases extends infer Key
  ? Key extends `${infer Code}.${"one" | "other"}` ? Code : Key
  : never;

export interface Commands {
  accept_team_invite: { args: { token: string; password: string }; result: AcceptedInvite };
  analyze_prompt: { args: { files: SentFileMetadata[]; userPrompt: string; choices?: SortChoices | null; taskId?: string | null }; result: PromptRecommendation };
  analyze_sort_settings: { args: { files: SentFileMetadata[]; userPrompt: string; choices?: SortChoices | null; taskId?: string | null }; result: SortPreflightResult };
  apply_folder_consolidation: { args: { plan: FolderConsolidationPlan; basePath: string; sessionId?: string | null }; result: ConsolidationResult; error: ConsolidationError };
  apply_moves: { args: { basePath: string; moves: MoveRequest[]; prompt?: string | null; taskId?: string | null }; result: MoveResult; error: ApplyError };
  apply_renames: { args: { basePath: string; renames: RenameRequest[]; prompt?: string | null; taskId?: string | null }; result: RenameResult; error: ApplyError };
  apply_rules_then_ai: { args: { runId: string; rowIds?: string[] | null; overrides?: RowOverride[] | null; backupMode?: "auto" | "force" | "skip" | null; taskId?: string | null }; result: AiStepApplyResult };
  apply_sort: { args: { plan: SentSortingPlan[]; basePath: string; prompt?: string | null; sessionId?: string | null; taskId?: string | null; backupMode?: "auto" | "force" | "skip" | null; emptiedFolders?: string[] | null }; result: SortApplyResult; error: ApplyError };
  apply_tag_suggestions: { args: { suggestions: SentTagSuggestion[] }; result: TagApplyResult };
  await_browser_sign_in: { args: { state: string }; result: TokenResponse };
  begin_browser_sign_in: { args: { connection?: string | null }; result: BrowserSignInStart };
  begin_web_auth: { args: None; result: string };
  benchmark_ollama_model: { args: { modelName: string; host?: string | null }; result: OllamaBenchmark };
  browse_directory: { args: { path: string; showHidden?: boolean | null }; result: DirectoryEntry[] };
  build_tag_corpus: { args: { sourceFolder: string; maxDepth?: number | null }; result: TagCorpus };
  can_self_update: { args: None; result: SelfUpdateCheck };
  cancel_browser_sign_in: { args: None; result: null };
  cancel_sort_task: { args: { taskId: string; reason?: string | null }; result: null };
  chat_send_message: { args: { token: string; messages: ChatMessage[]; currentPage: string; pageContext?: string | null; taskId?: string | null }; result: string };
  chat_send_message_stream: { args: { token: string; messages: ChatMessage[]; currentPage: string; pageContext?: string | null; taskId?: string | null }; result: null };
  chat_submit_feedback: { args: { token: string; messageId: string; rating: number; reason?: string | null }; result: Json };
  check_cloud_status: { args: None; result: ServerStatus };
  check_cloud_storage: { args: { path: string }; result: CloudStorageCheck };
  check_lmstudio_status: { args: { host?: string | null }; result: ServerStatus };
  check_ollama_status: { args: { host?: string | null }; result: ServerStatus };
  check_session: { args: { token: string }; result: null };
  check_sort_repeat: { args: { folderPath: string; prompt?: string | null }; result: SortRepeat };
  clear_auth_tokens: { args: None; result: null };
  clio_archive_file: { args: { filePath: string; sourceRoot: string }; result: string };
  clio_claim_pending_pickup: { args: None; result: ClioConnectionStatus | null };
  clio_disconnect: { args: None; result: null };
  clio_enqueue_upload_batch: { args: { sourceRoot: string; archiveEnabled: boolean; decisions: EnqueueDecision[] }; result: string };
  clio_exchange_open_ticket: { args: { ticket: string }; result: ClioOpenContext };
  clio_get_active_queue_status: { args: None; result: ClioUploadJob | null };
  clio_get_job: { args: { jobId: string }; result: ClioJobReport | null };
  clio_get_matter: { args: { matterId: string }; result: ClioMatterBrief | null };
  clio_get_status: { args: None; result: ClioConnectionStatus };
  clio_known_contents: { args: { filePaths: string[] }; result: KnownContent[] };
  clio_list_categories: { args: None; result: ClioCategory[] };
  clio_match_matters: { args: { files: FileForMatching[] }; result: ClioMatchResults };
  clio_pause_queue: { args: { jobId: string }; result: null };
  clio_pickup_tickets: { args: { ticket: string }; result: ClioConnectionStatus };
  clio_previously_uploaded: { args: { filePaths: string[] }; result: (number | null)[] };
  clio_refresh_matter_index: { args: None; result: number };
  clio_resume_queue: { args: { jobId: string }; result: null };
  clio_search_matters: { args: { query: string; limit?: number | null }; result: ClioMatterBrief[] };
  clio_upload_file: { args: { matterId: number; filePath: string; confidence?: number | null }; result: ClioUploadResult };
  clio_who_am_i: { args: None; result: ClioWhoAmI };
  count_files_fast: { args: { path: string; maxDepth?: number | null; excludePatterns?: string[] | null; includeHidden?: boolean | null; scanMode?: "ai" | "aiLocal" | "automation" | null; fileCap?: number | null }; result: FileCountResult };
  create_device_jwt: { args: { deviceId: string }; result: string };
  create_rule: { args: { rule: SentRule }; result: RuleSaveResult };
  create_space: { args: { name: string; folderPath: string; prompt: string; ruleIds?: string[] | null; includeFileContent?: boolean | null; enableFileRenaming?: boolean | null; kgIngest?: boolean | null; visibility?: string | null; extractionHints?: string | null }; result: Space };
  deduplicate_entities_cmd: { args: None; result: EntityDedupResult };
  delete_account: { args: { token: string }; result: AccountDeletionResponse };
  delete_chat_session: { args: { conversationId: string }; result: null };
  delete_entity_cmd: { args: { id: string; team?: string | null }; result: null };
  delete_rule: { args: { ruleId: string }; result: null };
  delete_space: { args: { spaceId: string }; result: null };
  delete_template: { args: { templateId: string }; result: null };
  dismiss_interrupted_undo: { args: { sessionId?: string | null }; result: null };
  dismiss_rules_then_ai: { args: { runId: string }; result: null };
  encrypt_database_cmd: { args: None; result: null };
  execute_file_revert: { args: { currentPath: string; targetPath: string; resolution?: "skip" | "revert_to_sort_target" | "revert" | "rename_on_restore" | "overwrite" | null; requireUnchanged?: boolean | null; taskId?: string | null }; result: FileRevertResult };
  execute_rule: { args: { ruleId: string; filePaths: string[]; rootPath?: string | null; taskId?: string | null }; result: RuleRunResult };
  execute_rule_confirmed: { args: { ruleId: string; filePaths: string[]; rootPath?: string | null; taskId?: string | null }; result: RuleRunResult };
  execute_rule_draft_dry_run: { args: { rule: SentRule; filePaths: string[]; rootPath?: string | null; taskId?: string | null }; result: RuleDryRunResult };
  execute_rule_drafts_dry_run: { args: { rules: SentRule[]; filePaths: string[]; rootPath?: string | null; taskId?: string | null }; result: RuleDryRunResult[] };
  execute_rule_dry_run: { args: { ruleId: string; filePaths: string[]; rootPath?: string | null; taskId?: string | null }; result: RuleDryRunResult };
  execute_rules: { args: { ruleIds: string[]; filePaths: string[]; rootPath?: string | null; taskId?: string | null }; result: RulesRunResult };
  execute_rules_dry_run: { args: { ruleIds: string[]; filePaths: string[]; rootPath?: string | null; taskId?: string | null }; result: RulesDryRunSummary };
  execute_undo: { args: { sessionId: string; resolutions?: ConflictResolution[] | null; taskId?: string | null }; result: UndoResult };
  explain_rule: { args: { rule: SentRule }; result: string };
  extract_exif_data: { args: { path: string }; result: ExifSummary };
  extract_text_for_classification: { args: { path: string; maxChars?: number | null }; result: string };
  federated_search: { args: { token: string; teamId: string; query: string; limit?: number | null }; result: FederatedSearchResult };
  fetch_byok_models: { args: { provider: string; apiKey?: string | null }; result: string[] };
  fetch_lmstudio_models: { args: { host?: string | null }; result: LmStudioModel[] };
  fetch_ollama_models: { args: { host?: string | null }; result: OllamaModel[] };
  fetch_team_policy: { args: { token: string; teamId: string }; result: Json };
  file_missed_files: { args: None; result: null };
  final_sort_names: { args: { plan: SentSortingPlan[]; basePath: string; leaving: string[] }; result: FinalName[] };
  find_by_name: { args: { path: string; words: string; maxFiles: number }; result: string[] };
  find_companions: { args: { moves: MeantMove[] }; result: Companion[] };
  find_file_moves: { args: { query: string; limit?: number | null }; result: FileMoves };
  flush_ai_step_queue: { args: { spaceId: string }; result: AiStepRunSummary | null };
  flush_analytics: { args: None; result: null };
  forget_missed_files: { args: { spaceId: string }; result: null };
  generate_rule_from_prompt: { args: { prompt: string; folder?: string | null }; result: AIRuleGenerationResult };
  get_ai_step_config: { args: { spaceId: string }; result: AiStepConfig };
  get_ai_step_status: { args: { spaceId: string }; result: AiStepStatus };
  get_all_entities_cmd: { args: { limit?: number | null }; result: EntityRecord[] };
  get_analytics_queue_size: { args: None; result: number };
  get_autostart: { args: None; result: boolean };
  get_cached_policy: { args: None; result: Json };
  get_chat_conversation: { args: { conversationId: string }; result: StoredChatMessage[] };
  get_chat_history: { args: { limit?: number | null; offset?: number | null }; result: ChatConversationSummary[] };
  get_consent_status: { args: { token: string; consentType: string }; result: Json };
  get_creator: { args: { token: string; creatorId: string }; result: PackCreator };
  get_discovery_notifications: { args: { token: string }; result: DiscoveryNotification[] };
  get_early_filing: { args: None; result: AutomationRan[] };
  get_ego_graph: { args: { entityId: string; depth: number }; result: GraphData };
  get_entity_cmd: { args: { id: string }; result: EntityRecord };
  get_entity_files_cmd: { args: { id: string }; result: KgSourceFile[] };
  get_entity_relations_cmd: { args: { id: string }; result: EntityRelation[] };
  get_file_content: { args: { path: string; maxBytes?: number | null }; result: string };
  get_file_content_signals: { args: { paths: string[] }; result: FileContentSignal[] };
  get_file_entities_cmd: { args: { filePath: string }; result: EntityRecord[] };
  get_file_history: { args: { fileName: string }; result: FileHistory };
  get_file_history_by_path: { args: { filePath: string }; result: PathHistory };
  get_file_metadata: { args: { path: string }; result: FileMetadata };
  get_files_for_sorting: { args: { path: string; maxDepth?: number | null; excludePatterns?: string[] | null; includeHidden?: boolean | null; sortBy?: string | null; scanMode?: "ai" | "aiLocal" | "automation" | null; fileCap?: number | null }; result: FileScanResult };
  get_graph_data_cmd: { args: { limit?: number | null }; result: GraphData };
  get_install_location: { args: None; result: InstallLocation };
  get_interrupted_undos: { args: None; result: InterruptedUndo[] };
  get_kg_source_files_cmd: { args: None; result: KgSourceFile[] };
  get_kg_stats_cmd: { args: None; result: KgStats };
  get_kg_sync_status: { args: { deviceId: string }; result: KgSyncStatus };
  get_llm_settings: { args: None; result: LlmSettingsView };
  get_ocr_languages: { args: None; result: string[] };
  get_ocr_status: { args: None; result: OcrStatus };
  get_ollama_tokens_per_sec: { args: None; result: number | null };
  get_or_create_device_id: { args: None; result: string };
  get_os_info: { args: None; result: OsInfo };
  get_password_reset_url: { args: None; result: string };
  get_present_team: { args: None; result: string };
  get_profile: { args: { token: string }; result: ProfileNames };
  get_recent_activity_cmd: { args: { limit?: number | null }; result: ActivityItem[] };
  get_related_files_cmd: { args: { filePath: string; limit?: number | null }; result: GraphFileHit[] };
  get_rule: { args: { ruleId: string }; result: Rule };
  get_rule_pack: { args: { token: string; packId: string }; result: RulePack };
  get_rule_packs: { args: { token: string }; result: RulePackSummary[] };
  get_rules: { args: None; result: Rule[] };
  get_rules_then_ai_run: { args: { runId: string }; result: RulesThenAiRunDetail };
  get_running_undo: { args: None; result: RunningUndo | null };
  get_search_recommendations: { args: { limit?: number | null }; result: string[] };
  get_session_details: { args: { sessionId: string; findsFiles?: boolean | null }; result: SessionDetails };
  get_setting: { args: { key: string }; result: string | null };
  get_sort_history: { args: { limit?: number | null; offset?: number | null; search?: string | null; order?: string | null }; result: SortHistory };
  get_space_entities_cmd: { args: { folderPath: string }; result: EntityRecord[] };
  get_space_recent_activity_cmd: { args: { folderPath: string; limit?: number | null }; result: ActivityItem[] };
  get_space_stats_cmd: { args: { folderPath: string }; result: SpaceKgStats };
  get_space_top_entities_cmd: { args: { folderPath: string; limit?: number | null }; result: TopEntity[] };
  get_spaces: { args: None; result: Space[] };
  get_sync_history: { args: { limit?: number | null }; result: SyncHistoryEntry[] };
  get_sync_status: { args: { deviceId?: string | null }; result: SyncStatus };
  get_tag_corpus: { args: { sourceFolder: string }; result: TagCorpus | null };
  get_templates: { args: None; result: Template[] };
  get_top_entities_cmd: { args: { limit?: number | null }; result: TopEntity[] };
  get_undoable_session: { args: None; result: SortSession | null };
  get_usage_digest: { args: None; result: LastMonth };
  get_watcher_status: { args: None; result: WatcherStatus };
  handoff_egress_digest: { args: { since: string }; result: EgressDigest };
  handoff_egress_digest_report: { args: { since: string; periodLabel?: string | null }; result: string };
  handoff_install_native_host: { args: { extensionId: string }; result: null };
  handoff_rank: { args: { context: HandoffContext; limit?: number | null }; result: HandoffCandidate[] };
  handoff_record_egress: { args: { path: string; destApp?: string | null; destHost?: string | null; surface?: string | null }; result: null };
  handoff_stage: { args: { path: string }; result: null };
  has_search_shortcut: { args: None; result: boolean };
  import_rule_pack: { args: { token: string; packId: string }; result: Json };
  ingest_directory: { args: { directory: string; deviceId: string; maxConcurrent?: number | null; extractionHints?: string | null; maxDepth?: number | null; refreshEmptyBefore?: string | null; followedBy?: string[] | null; taskId?: string | null }; result: IngestDirectoryResult };
  ingest_single_file: { args: { filePath: string; deviceId: string; extractionHints?: string | null }; result: IngestFileResult };
  is_app_store_build: { args: None; result: boolean };
  is_database_encrypted: { args: None; result: boolean };
  is_setting_locked: { args: { settingKey: string }; result: boolean };
  iterate_sort: { args: { files: Json[]; existingPlan: ExistingPlan; iterationPrompt: string; contentLanguage?: string | null; basePath?: string | null; prompt?: string | null; allowedFolders?: string[] | null; strictSubfolderMatch?: boolean | null; lastChange?: string | null; copies?: number | null; taskId?: string | null }; result: PlanChange };
  list_backups: { args: None; result: BackupList };
  list_folder_tree: { args: { path: string; maxDepth?: number | null; maxEntries?: number | null }; result: string[] };
  list_known_finder_tags: { args: { folderPath: string; maxDepth?: number | null; includeHidden?: boolean | null }; result: string[] };
  list_rules_then_ai_runs: { args: { spaceId: string; status?: string | null; limit?: number | null }; result: AiStepRunSummary[] };
  list_top_level_subdirs: { args: { path: string; showHidden?: boolean | null }; result: string[] };
  load_analytics_offline: { args: None; result: number };
  load_auth_tokens: { args: None; result: SavedAuth };
  login: { args: { email: string; password: string }; result: TokenResponse };
  logout: { args: None; result: null };
  logout_account: { args: { refreshToken: string }; result: Json };
  missed_files: { args: { spaceId: string }; result: string[] };
  move_duplicates: { args: { scanId: string; selections: DuplicateSelection[]; taskId: string; prompt?: string | null }; result: DuplicateMoveResult };
  move_to_applications: { args: None; result: null };
  note_file_dialog_opened: { args: { appId?: string | null; kind?: string | null }; result: null };
  open_disk_access_settings: { args: None; result: null };
  open_file: { args: { path: string }; result: null };
  open_url: { args: { url: string }; result: null };
  pause_space: { args: { spaceId: string }; result: null };
  plan_sort_taxonomies: { args: { files: Json[]; prompt: string; contentLanguage?: string | null; count?: number | null; taskId?: string | null }; result: TaxonomyOption[] };
  "plugin:app|version": { args: None; result: string };
  "plugin:deep-link|get_current": { args: None; result: string[] };
  "plugin:dialog|open": { args: { title: string; directory?: boolean | null; multiple?: boolean | null; defaultPath?: string | null }; result: string[] };
  "plugin:path|resolve_directory": { args: { directory: string }; result: string };
  "plugin:updater|check": { args: None; result: UpdateOffer | null };
  "plugin:updater|download_and_install": { args: None; result: null };
  "plugin:window|hide": { args: { window: string }; result: null };
  "plugin:window|start_dragging": { args: { window: string }; result: null };
  poll_device_flow: { args: { deviceCode: string }; result: TokenResponse };
  preflight_file_revert: { args: { currentPath: string; targetPath: string; requireUnchanged?: boolean | null }; result: FileRevertPreflight };
  preflight_sort_backup: { args: { plan: SentSortingPlan[]; basePath: string }; result: BackupPreflight };
  preflight_undo: { args: { sessionId: string; taskId?: string | null }; result: PreflightResult };
  prepare_files_for_sort: { args: { paths: string[]; deviceId: string; taskId: string }; result: ContentReadSummary };
  preview_folder_consolidations: { args: { basePath: string; taskId?: string | null }; result: FolderConsolidationPlan };
  preview_restore_everything: { args: { folder?: string | null; automationsOnly?: boolean | null; taskId?: string | null }; result: RestorePreview };
  preview_rules_then_ai: { args: { spaceId: string; filePaths: string[] }; result: CombinedPreview };
  preview_sort: { args: { files: Json[]; basePath?: string | null; prompt: string; ownWords?: string | null; renameFiles?: boolean | null; templateId?: string | null; allowedFolders?: string[] | null; unmatchedFallback?: string | null; strictSubfolderMatch?: boolean | null; folderNotes?: { [key: string]: string } | null; contentLanguage?: string | null; scoped?: boolean | null; leaveUnmatched?: boolean | null; onlyExisting?: boolean | null; withoutCopies?: boolean | null; answer?: string | null; startOver?: boolean | null; withoutModel?: boolean | null; taskId?: string | null }; result: SortingResult };
  publish_rule_pack: { args: { token: string; data: Json }; result: Json };
  recheck_set_aside: { args: { basePath: string; criteria: SetAsideCriteria; paths: string[] }; result: string[] };
  record_consent: { args: { token: string; consentType: string; consentVersion: string; consentTextHash: string; appVersion: string; platform: string }; result: Json };
  refine_rule: { args: { rule: SentRule; others?: SentGeneratedRule[] | null; refinementPrompt: string }; result: AIRuleGenerationResult };
  register: { args: { email: string; password: string; firstName: string; lastName: string }; result: TokenResponse };
  relaunch_for_update: { args: None; result: null };
  relay_disconnect: { args: None; result: null };
  relay_enroll: { args: None; result: RelayStatus };
  relay_get_excluded: { args: { entityId: string }; result: boolean };
  relay_set_excluded: { args: { entityId: string; excluded: boolean }; result: null };
  relay_status: { args: None; result: RelayStatus };
  repair_search_index: { args: None; result: SearchIndexReport };
  resolve_auth_method: { args: { email?: string | null }; result: AuthMethod };
  restore_everything: { args: { folder?: string | null; automationsOnly?: boolean | null; checkedAt?: string | null; taskId?: string | null }; result: RestoreResult };
  restore_from_backup: { args: { sessionId: string; taskId?: string | null }; result: BackupRestoreReport };
  resume_space: { args: { spaceId: string }; result: null };
  retry_failed_syncs: { args: { token: string }; result: RuleSyncResult };
  reveal_in_file_manager: { args: { path: string }; result: null };
  save_analytics_offline: { args: None; result: null };
  save_auth_tokens: { args: { accessToken: string; refreshToken: string; email: string }; result: null };
  save_chat_session: { args: { conversationId: string; title: string; pagePath?: string | null; messages: ChatMessage[] }; result: null };
  save_llm_settings: { args: { request: SaveLlmSettingsRequest }; result: LlmSettingsView };
  save_setting: { args: { key: string; value: string }; result: null };
  save_template: { args: { template: SentTemplate }; result: Template };
  scan_directory_fast: { args: { path: string; maxFiles?: number | null }; result: DirectoryScanResult };
  scan_duplicates: { args: { basePath: string; taskId: string; maxDepth?: number | null }; result: DuplicateScanResult };
  scan_program_folders: { args: { basePath: string; taskId: string; maxDepth: number }; result: ProgramFolderScanResult };
  scan_set_aside: { args: { basePath: string; taskId: string; criteria: SetAsideCriteria }; result: SetAsideScanResult };
  search_entities_cmd: { args: { query: string; limit?: number | null }; result: EntityRecord[] };
  search_index_health: { args: None; result: SearchIndexReport };
  search_knowledge_graph: { args: { query: string; limit?: number | null }; result: GraphFileHit[] };
  select_directory: { args: { defaultPath?: string | null; title?: string | null }; result: string };
  set_ai_step_config: { args: { spaceId: string; config: AiStepConfigInput }; result: AiStepConfig };
  set_analytics_opt_in: { args: { enabled: boolean }; result: null };
  set_analytics_token: { args: { token: string }; result: null };
  set_analytics_user: { args: { userId: string }; result: null };
  set_autostart: { args: { enabled: boolean }; result: boolean };
  set_cloud_provider_token: { args: { token: string; refreshToken?: string | null }; result: null };
  set_rule_enabled: { args: { ruleId: string; enabled: boolean }; result: null };
  show_file_info: { args: { filePath: string }; result: null };
  smart_search: { args: { query: string; limit?: number | null }; result: GraphFileHit[] };
  smart_search_explained: { args: { query: string; limit?: number | null }; result: SmartSearchResponse };
  start_device_flow: { args: None; result: DeviceFlowResponse };
  suggest_onboarding_folders: { args: None; result: OnboardingFolder[] };
  suggest_rules: { args: { sampleFiles: SentFileMetadata[] }; result: AIRuleGenerationResult };
  suggest_tags_for_folder: { args: { targetFolder: string; sourceFolder: string; maxFiles?: number | null; onlyUntagged?: boolean | null; useLlm?: boolean | null }; result: TagSuggestion[] };
  sync_knowledge_graph: { args: { token: string; teamId: string; deviceId: string }; result: KgSyncResult };
  sync_rules: { args: { token: string }; result: RuleSyncResult };
  team_login: { args: { email: string; password: string; authUrl: string }; result: TokenResponse };
  team_refresh_token: { args: { refreshToken: string; authUrl: string }; result: TokenResponse };
  test_byok_key: { args: { provider: string; apiKey?: string | null }; result: string };
  track_event: { args: { eventType: string; properties: Json }; result: null };
  trigger_space_sort: { args: { spaceId: string }; result: null };
  typeahead_search: { args: { query: string; limit?: number | null }; result: GraphFileHit[] };
  unvote_rule_pack: { args: { token: string; packId: string }; result: Json };
  update_entity_cmd: { args: { id: string; kind?: string | null; name?: string | null; properties?: Json | null; visibility?: string | null; joinNamesake?: boolean | null; team?: string | null }; result: EntityRecord };
  update_profile: { args: { token: string; request: UpdateProfileRequest }; result: Json };
  update_rule: { args: { rule: SentRule }; result: RuleSaveResult };
  update_space: { args: { space: SentSpace }; result: Space };
  update_user_preferences: { args: { token: string; request: UserPreferencesRequest }; result: Json };
  use_template: { args: { templateId: string }; result: Template };
  validate_sort_prompt: { args: { prompt: string; fileCount?: number | null; choices?: SortChoices | null; taskId?: string | null }; result: PromptValidation };
  vote_rule_pack: { args: { token: string; packId: string }; result: Json };
}

export interface Events {
  "ai-step-applied": AiStepApplied;
  "ai-step-capped": AiStepCapped;
  "ai-step-disabled": AiStepDisabled;
  "ai-step-queued": AiStepQueued;
  "ai-step-review-ready": AiStepReviewReady;
  "auth-complete": AuthComplete;
  "auth-expired": null;
  "chat-done": string | null;
  "chat-error": string;
  "chat-token": string;
  "clio-open-matter": ClioOpenMatter;
  "clio-queue-progress": ClioQueueProgress;
  "duplicates-progress": DuplicatesProgress;
  "ingestion-progress": IngestionProgress;
  "integration-connected": IntegrationConnected;
  "integration-folders-granted": FoldersGranted;
  "integration-picker-result": PickerResult;
  "invite-received": InviteReceived;
  "link-pressed": string;
  "paths-dragged": DraggedPaths;
  "rule-progress": RuleProgress;
  "show-file-info": string;
  "sort-plan-progress": SortPlanProgress;
  "sort-prep-progress": SortPrepProgress;
  "sort-progress": SortProgress;
  "undo-progress": UndoProgress;
  "undo-run-changed": UndoRunChange;
  "update-progress": UpdateProgress;
  "watcher-automation-failed": AutomationFailed;
  "watcher-automation-loop-stopped": AutomationLoopStopped;
  "watcher-automation-ran": AutomationRan;
  "watcher-file-indexed": WatchedFile;
  "watcher-file-removed": WatchedFile;
  "watcher-file-renamed": RenamedFile;
  "watcher-rules-ran": WatchedFile;
  "watcher-status-changed": null;
}

export type AIRuleGenerationResult = {
  success: boolean;
  rule?: GeneratedRule;
  rules?: GeneratedRule[];
  summary?: string;
  error?: string;
  confidence?: number;
  suggestions?: RuleSuggestion[];
  warnings?: string[];
  warningPhrases?: (SaidPhrase | null)[];
  matches_every_file?: boolean;
};

export type AcceptedInvite = {
  access_token: string;
  id_token: string | null;
  refresh_token: string | null;
  token_type: string | null;
  expires_in: number | null;
  user?: Json;
};

export type AccountDeleted = {
};

export type AccountDeletionResponse =
  | ({ status: "confirmation_emailed" } & DeletionConfirmationEmailed)
  | ({ status: "deleted" } & AccountDeleted);

export type Action = {
  id?: string;
  actionType: string;
  params: Json;
  continueOnError: boolean;
  orderIndex: number;
};

export type SentAction = {
  id?: string | null;
  actionType: string;
  params?: Json;
  continueOnError?: boolean;
  orderIndex?: number;
};

export type ActionDescription = {
  actionType: string;
  description: string;
  descriptionPhrase?: SaidPhrase;
  details: Json;
  targetPath?: string;
  skipped?: boolean;
};

export type ActivityItem = {
  filePath: string;
  fileName: string;
  activityType: "indexed";
  detail: string;
  timestamp: string;
  entities: EntityBrief[];
};

export type AiStepApplied = {
  auto: boolean;
  filesMoved: number;
  runId: string;
  sessionId: string | null;
  spaceId: string;
  spaceName: string;
  filePath?: string;
};

export type AiStepApplyResult = {
  runId: string;
  status: "pending" | "applying" | "applied" | "failed" | "dismissed";
  ruleSessionIds: string[];
  aiSessionId: string | null;
  ruleFilesProcessed: number;
  ruleFilesFailed: number;
  aiFilesMoved: number;
  aiFilesSkipped: number;
  aiFilesFailed: number;
  filesMissing: number;
  held?: string[];
  heldPhrases?: (SaidPhrase | null)[];
  refused?: RefusedFile[];
  error: string | null;
  errorPhrase?: SaidPhrase;
  backupCreated: boolean;
};

export type AiStepCapped = {
  cap: "tokens" | "files";
  spaceId: string;
  spaceName: string;
  waiting: number;
};

export type AiStepConfig = {
  spaceId: string;
  enabled: boolean;
  prompt: string;
  allowedFolders: string[];
  fallbackFolder: string;
  autoApply: boolean;
  refineRuleFolders: boolean;
  ruleFoldersExclusive: boolean;
  dailyFileCap: number;
  dailyTokenCap: number;
  approvedBatches: number;
  consecutiveFailures: number;
  trippedReason: "failures" | "leftover_rate" | null;
  trippedAt: string | null;
  updatedAt: string | null;
};

export type AiStepConfigInput = {
  enabled: boolean;
  prompt?: string;
  allowedFolders?: string[];
  fallbackFolder?: string | null;
  autoApply?: boolean;
  refineRuleFolders?: boolean;
  ruleFoldersExclusive?: boolean;
  dailyFileCap?: number | null;
  dailyTokenCap?: number | null;
};

export type AiStepDisabled = {
  reason: "failures" | "leftover_rate";
  spaceId: string;
  spaceName: string;
};

export type AiStepQueued = {
  spaceId: string;
};

export type AiStepReviewReady = {
  fileCount: number;
  runId: string;
  spaceId: string;
  spaceName: string;
};

export type AiStepRunSummary = {
  runId: string;
  spaceId: string;
  trigger: "manual" | "watcher";
  status: "pending" | "applying" | "applied" | "failed" | "dismissed";
  createdAt: string;
  counts: PreviewCounts;
  aiStep: AiStepSummary;
};

export type AiStepStatus = {
  config: AiStepConfig;
  usageToday: AiStepUsage;
  queued: number;
  pendingReviews: number;
  noAnswer: string | null;
  noAnswerPhrase?: SaidPhrase;
};

export type AiStepSummary = {
  ran: boolean;
  skippedReason: "disabled" | "no_prompt" | "no_leftovers" | "daily_cap_tokens" | "daily_cap_files" | "failed" | null;
  engine: "cloud" | "ollama" | "lmstudio" | "byok" | "unreadable" | null;
  filesSent: number;
  tokens: number;
  ms: number;
  error: string | null;
  errorPhrase?: SaidPhrase;
};

export type AiStepUsage = {
  files: number;
  tokens: number;
  runs: number;
};

export type ApplyBackupFailed = {
  message: string;
  messagePhrase?: SaidPhrase;
};

export type ApplyError =
  | ({ kind: "permission_denied" } & ApplyPermissionDenied)
  | ({ kind: "not_found" } & ApplyNotFound)
  | ({ kind: "io" } & ApplyIoError)
  | ({ kind: "internal" } & ApplyInternalError)
  | ({ kind: "backup_failed" } & ApplyBackupFailed);

export type ApplyInternalError = {
  message: string;
  messagePhrase?: SaidPhrase;
};

export type ApplyIoError = {
  message: string;
  messagePhrase?: SaidPhrase;
  operation: string;
  os_error: number | null;
  path: string;
};

export type ApplyNotFound = {
  message: string;
  messagePhrase?: SaidPhrase;
  path: string;
};

export type ApplyPermissionDenied = {
  message: string;
  messagePhrase?: SaidPhrase;
  operation: string;
  os_error: number | null;
  path: string;
  platform: string;
};

export type AuthComplete = {
  access_token: string | null;
  refresh_token: string | null;
};

export type AuthMethod = {
  auth_method: string;
  auth_url: string | null;
  team_id: string | null;
  team_name: string | null;
};

export type AutomationFailed = {
  spaceId: string;
  spaceName: string;
  fileName: string;
  error: string;
  errorPhrase?: SaidPhrase;
};

export type AutomationLoopStopped = {
  spaceId: string;
  spaceName: string;
  fileName: string;
  passes: number;
};

export type AutomationRan = {
  spaceId: string;
  spaceName: string;
  sessionId: string;
  filesProcessed: number;
  ruleCount: number;
  fileCount: number;
  earlierSessionIds?: string[];
  filePath: string;
  areRenamed: boolean;
};

export type BackupList = {
  backups: BackupListEntry[];
};

export type BackupListEntry = {
  file_count: number;
  folder_path: string;
  kind: "sort" | "automation";
  session_id: string;
  timestamp: string;
  zip_size_bytes: number;
};

export type BackupPreflight = {
  totalBytes: number;
  fileCount: number;
  limitBytes: number | null;
  willBackUp: boolean;
  skipCause: "skipped_by_user" | "too_large" | "nothing_to_back_up" | null;
  freeBytes: number | null;
  canOverride: boolean;
  overrideBlocked: string | null;
};

export type BackupRestoreReport = {
  errors: string[];
  errorPhrases?: (SaidPhrase | null)[];
  files_identical: number;
  files_kept_alongside: number;
  files_restored: number;
  session_id: string;
  was_stopped: boolean;
  status_message: string;
};

export type BenchmarkTest = {
  durationMs: number;
  error?: string;
  name: string;
  passed: boolean;
  tokens?: number;
  tokensPerSec?: number;
};

export type BroadMatchConfirmation = {
  filesToChange: number;
  filesEvaluated: number;
  destinationFolders: number;
  newFolders: number;
};

export type BrowserSignInStart = {
  authorize_url: string;
  state: string;
};

export type ChatConversationSummary = {
  id: string;
  title: string;
  pagePath: string | null;
  messageCount: number;
  createdAt: string;
  updatedAt: string;
};

export type ChatMessage = {
  role: string;
  content: string;
};

export type ClioCategory = {
  id: string;
  name: string;
};

export type ClioConnectionStatus = {
  connected: boolean;
  region: string | null;
  email: string | null;
  clio_user_id: string | null;
  connection_id: string | null;
  matter_count: number;
  last_full_refresh_at: string | null;
  access_token_expires_at: number | null;
};

export type ClioFileMatch = {
  file_id: string;
  file_path: string;
  no_match: boolean;
  matches: ClioMatterMatch[];
  top_confidence: number | null;
  is_tie: boolean;
  default_action: "upload" | "needs_review" | "skip";
  category_id: string | null;
  category_name: string | null;
  suggested_name: string | null;
};

export type ClioItemReport = {
  file_path: string;
  matter_id: string;
  document_name: string | null;
  status: "done" | "failed" | "skipped" | "pending" | null;
  error: string | null;
  errorPhrase?: SaidPhrase;
};

export type ClioJobReport = {
  job_id: string;
  state: "running" | "paused" | "done";
  source_root: string;
  archive_enabled: boolean;
  total: number;
  pending: number;
  in_flight: number;
  done: number;
  failed: number;
  skipped: number;
  items: ClioItemReport[];
};

export type ClioMatchResults = {
  results: ClioFileMatch[];
  stats: ClioMatchStats;
  failure?: string;
  failurePhrase?: SaidPhrase;
};

export type ClioMatchStats = {
  files_with_candidates: number;
  files_with_folder_context: number;
  fallback_batches: number;
  batches: number;
  candidates_offered: number;
};

export type ClioMatterBrief = {
  id: string;
  display_number: string;
  description: string;
  client_name: string;
  party_names: string;
};

export type ClioMatterMatch = {
  matter_id: string;
  confidence: number;
  rationale: string;
  matter: ClioMatterBrief | null;
};

export type ClioOpenContext = {
  matter_id: string;
  matter_subject_url: string;
  connection_id: string;
};

export type ClioOpenMatter = {
  ticket: string | null;
};

export type ClioQueueProgress = {
  job_id: string;
  state: "running" | "paused" | "done";
  total: number;
  pending: number;
  in_flight: number;
  done: number;
  failed: number;
  skipped: number;
  file_path: string | null;
  status: "done" | "failed" | "skipped" | "pending" | null;
  error: string | null;
  errorPhrase?: SaidPhrase;
};

export type ClioUploadJob = {
  job_id: string;
  state: "running" | "paused" | "done";
  source_root: string;
  archive_enabled: boolean;
  total: number;
  pending: number;
  in_flight: number;
  done: number;
  failed: number;
  skipped: number;
};

export type ClioUploadResult = {
  id: number;
  name: string;
  matter_id: number;
  fully_uploaded: boolean;
  latest_document_version_uuid: string;
};

export type ClioWhoAmI = {
  id: number;
  email: string;
  name: string;
};

export type CloudStorageCheck = {
  isCloudStorage: boolean;
  isExternalDrive: boolean;
  provider: "iCloud" | "OneDrive" | "Dropbox" | "Google Drive" | null;
  totalFiles: number;
  availableLocally: number;
  cloudOnlyFiles: string[];
  canProceed: boolean;
  message: string | null;
};

export type CombinedPreview = {
  runId: string;
  spaceId: string;
  trigger: "manual" | "watcher";
  status: "pending" | "applying" | "applied" | "failed" | "dismissed";
  createdAt: string;
  rootPath: string;
  ruleIds: string[];
  fallbackFolder: string;
  rulesStamp: string | null;
  rows: PreviewRow[];
  counts: PreviewCounts;
  aiStep: AiStepSummary;
  warnings: string[];
  warningPhrases?: (SaidPhrase | null)[];
};

export type Companion = {
  path: string;
  file: string;
};

export type Condition = {
  field: string;
  comparator: string;
  value: Json;
  case_sensitive?: boolean;
  negate?: boolean;
};

export type SentCondition = {
  field: string;
  comparator: string;
  value?: Json;
  case_sensitive?: boolean | null;
  negate?: boolean | null;
};

export type ConditionGroup = {
  operator: string;
  conditions?: Condition[];
  children?: ConditionGroup[];
};

export type SentConditionGroup = {
  operator?: string;
  conditions?: SentCondition[];
  children?: SentConditionGroup[];
};

export type ConditionStat = {
  field: string;
  comparator: string;
  value: Json;
  group: string;
  groupPhrase?: SaidPhrase;
  matched: number;
  total: number;
  sampleValues: string[];
  sampleValuePhrases?: (SaidPhrase | null)[];
  negate?: boolean;
};

export type ConflictResolution = {
  operationId: string;
  action: "skip" | "revert_to_sort_target" | "revert" | "rename_on_restore" | "overwrite";
};

export type ConsolidationError = {
  message: string;
  step: string;
  sessionId?: string;
  recoveryIncomplete?: boolean;
  osError?: number;
  filesMoved?: number;
  planned?: number;
};

export type ConsolidationResult = {
  clustersMerged: number;
  filesMoved: number;
  foldersRemoved: number;
  notMoved?: string[];
  notMovedPhrases?: (SaidPhrase | null)[];
  statusMessage: string;
  sessionId: string | null;
};

export type ContentDepth = {
  level: string;
  confidence: string;
  reason: string;
};

export type ContentReadSummary = {
  requested: number;
  readOk: number;
  unreadable: number;
  noEntities: number;
  unreadableExts: { [key: string]: number };
  needsOcrExts: { [key: string]: number };
  skippedInFlight: number;
  cappedAt?: number;
  abortedReason?: "cancelled" | "errors";
  firstErrorClass?: "auth" | "rate_limit" | "network" | "provider_5xx" | "parse" | "consent" | "io" | "other";
  lastErrorClass?: "auth" | "rate_limit" | "network" | "provider_5xx" | "parse" | "consent" | "io" | "other";
  timedOut: number;
  gaveUp: number;
  vanished: number;
  notLocal: number;
  interrupted: number;
  needsOcr: number;
  ocrCompleted: number;
  ocrCompletedExts: { [key: string]: number };
  ocrBlank: number;
  ocrError: number;
  ocrTimeout: number;
  ocrUnavailable: number;
  failureSuppressed: number;
  attemptedPaths: string[];
};

export type DeletionConfirmationEmailed = {
  message: string;
  expires_in_minutes: number;
};

export type DeviceFlowResponse = {
  device_code: string;
  user_code: string;
  verification_uri: string;
  expires_in: number;
  interval: number;
  verification_uri_complete?: string;
};

export type DirectoryEntry = {
  name: string;
  path: string;
  isDirectory: boolean;
  size: number;
  modified: string | null;
  extension: string | null;
  entities: EntityTag[];
};

export type DirectoryScanResult = {
  files: string[];
  totalCount: number;
};

export type DiscoveryNotification = {
  id: string;
  message: string;
  read: boolean;
  created_at: string;
};

export type DraggedPaths = {
  paths: string[];
};

export type DryRunDestination = {
  path: string;
  fileCount: number;
  createsFolder: boolean;
  sampleNames: string[];
  filePaths: string[];
};

export type DuplicateFile = {
  path: string;
  relPath: string;
  name: string;
  modifiedMs: number | null;
  createdMs: number | null;
};

export type DuplicateGroup = {
  id: number;
  size: number;
  files: DuplicateFile[];
  keeperIndex: number;
  keeperReason: "copy_name" | "location" | "oldest" | "path" | "companions";
};

export type DuplicateMoveError = {
  path: string;
  message: string;
  messagePhrase?: SaidPhrase;
};

export type DuplicateMoveResult = {
  sessionId: string | null;
  moved: number;
  bytesMoved: number;
  skippedChanged: number;
  failed: number;
  cancelled: boolean;
  duplicatesFolder: string;
  durationMs: number;
  errors: DuplicateMoveError[];
};

export type DuplicateScanResult = {
  scanId: string;
  rootPath: string;
  filesScanned: number;
  groups: DuplicateGroup[];
  duplicateFiles: number;
  bytesReclaimable: number;
  skippedCloudOnly: number;
  skippedUnreadable: number;
  skippedPackages: number;
  hardLinksIgnored: number;
  cancelled: boolean;
  durationMs: number;
};

export type DuplicateSelection = {
  groupId: number;
  keeperIndex: number;
  skipIndexes?: number[] | null;
};

export type DuplicatesProgress = {
  taskId: string;
  phase: "walking" | "comparing" | "moving";
  processed: number;
  total: number;
  bytesProcessed: number;
  bytesTotal: number;
};

export type EarlierSend = {
  destination: string;
  sentAt: string;
};

export type EgressDigest = {
  totalSends: number;
  distinctFiles: number;
  resends: number;
};

export type EnqueueDecision = {
  file_path: string;
  file_name: string;
  matter_id: number;
  confidence?: number | null;
  file_hash?: string | null;
  category_id?: string | null;
  document_name?: string | null;
};

export type EntityBrief = {
  name: string;
  kind: string;
  properties: Json;
};

export type EntityDedupResult = {
  entities_checked: number;
  duplicates_merged: number;
  groups_found: number;
};

export type EntityRecord = {
  id: string;
  name: string;
  kind: string;
  properties: Json;
  sourceFilePath: string | null;
  mentionCount?: number;
};

export type EntityRef = {
  kind: string;
  value: string;
};

export type EntityRelation = {
  otherId: string;
  otherName: string;
  otherKind: string;
  relationKind: string;
  direction: "both" | "in" | "out";
  corroboration: number;
  sampleFiles: string[];
};

export type EntityTag = {
  name: string;
  kind: string;
};

export type ExifSummary = {
  camera_make: string | null;
  camera_model: string | null;
  datetime_original: string | null;
  gps_latitude: number | null;
  gps_longitude: number | null;
  pixel_width: number | null;
  pixel_height: number | null;
};

export type ExistingPlan = {
  newFolders: string[];
  sortingPlan: SentSortingPlan[];
  leftInPlace?: SentLeftInPlaceItem[];
};

export type FederatedEntity = {
  id: string;
  name: string;
  kind: string;
  properties: Json;
  sourceFilePath: string | null;
  source: "local" | "team" | "both";
};

export type FederatedSearchResult = {
  localResults: FederatedEntity[];
  teamResults: FederatedEntity[];
  merged: FederatedEntity[];
};

export type FileActionPreview = {
  filePath: string;
  actions: ActionDescription[];
};

export type FileChange = {
  contentChanged: boolean;
  currentSize: number;
  recordedSize: number | null;
};

export type FileContentSignal = {
  path: string;
  summary: string | null;
  hasContent: boolean;
  readiness: "ready" | "pending" | "unreadable" | "metadata";
  readinessReason: "extracted_content" | "not_read" | "read_failed" | "analysis_disabled" | "unavailable" | "cloud_only" | "empty_or_too_large" | "unsupported_type";
};

export type FileCountResult = {
  total: number;
  cap: number;
  exceeds_cap: boolean;
  walk_errors: WalkErrorSummary;
};

export type FileForMatching = {
  file_id: string;
  name: string;
  path: string;
  doc_type?: string | null;
  entities?: EntityRef[];
  subject?: string | null;
  root?: string | null;
};

export type FileHistory = {
  fileName: string;
  operations: FoundOperation[];
  operationCount: number;
};

export type FileMetadata = {
  name: string;
  extension: string;
  size: number;
  path: string;
  createdAt: string;
  modifiedAt: string;
  accessedAt?: string;
  mimeType?: string;
  contentPreview?: string;
  colorLabel?: string;
  imageWidth?: number;
  imageHeight?: number;
  videoWidth?: number;
  videoHeight?: number;
  cameraMake?: string;
  cameraModel?: string;
  exifDatetimeOriginal?: string;
  exifGpsLatitude?: number;
  exifGpsLongitude?: number;
  exifLocationCity?: string;
  exifLocationState?: string;
  exifLocationCountry?: string;
  finderTags?: string[];
  belongsTo?: string;
};

export type SentFileMetadata = {
  name: string;
  extension: string;
  size: number;
  path: string;
  createdAt: string;
  modifiedAt: string;
  accessedAt?: string | null;
  mimeType?: string | null;
  contentPreview?: string | null;
  colorLabel?: string | null;
  imageWidth?: number | null;
  imageHeight?: number | null;
  videoWidth?: number | null;
  videoHeight?: number | null;
  cameraMake?: string | null;
  cameraModel?: string | null;
  exifDatetimeOriginal?: string | null;
  exifGpsLatitude?: number | null;
  exifGpsLongitude?: number | null;
  exifLocationCity?: string | null;
  exifLocationState?: string | null;
  exifLocationCountry?: string | null;
  finderTags?: string[];
  belongsTo?: string | null;
};

export type FileMoveMatch = {
  id: string;
  sessionId: string;
  fileName: string;
  sourcePath: string;
  targetPath: string;
  renameTo: string | null;
  operationType: "move" | "folder_move" | "consolidate" | "duplicate_move" | "undo_move" | "revert_move";
  createdAt: string;
  undone: boolean;
  folderPath: string;
  prompt: string | null;
  currentPath: string;
  currentPathExists: boolean;
};

export type FileMoves = {
  query: string;
  matches: FileMoveMatch[];
};

export type FileQuery = {
  text: string[];
  excludeTerms: string[];
  ext: string[];
  space: string | null;
  modifiedAfter: string | null;
  modifiedBefore: string | null;
  createdAfter: string | null;
  createdBefore: string | null;
  contentDateAfter: string | null;
  contentDateBefore: string | null;
  minSizeBytes: number | null;
  maxSizeBytes: number | null;
  width: number | null;
  height: number | null;
  minWidth: number | null;
  minHeight: number | null;
  entities: string[];
  authoredAfter: string | null;
  authoredBefore: string | null;
  camera: string | null;
  hasLocation: boolean | null;
  minPages: number | null;
  maxPages: number | null;
  minWords: number | null;
  maxWords: number | null;
  author: string | null;
  mediaType: string | null;
  hasSensitive: boolean | null;
  isScanned: boolean | null;
  downloadHost: string | null;
};

export type FileRevertPreflight = {
  canProceed: boolean;
  changeDetail: FileChange | null;
  conflictDetail: PathConflict | null;
  destinationConflict: boolean;
  fileChanged: boolean;
  fileExists: boolean;
  warnings: string[];
  warningPhrases?: (SaidPhrase | null)[];
};

export type FileRevertResult = {
  error: string | null;
  restoredTo: string | null;
  skipped?: boolean;
  success: boolean;
};

export type FileScanResult = {
  files: FileMetadata[];
  total_scanned: number;
  truncated: boolean;
  cap: number;
  walk_errors: WalkErrorSummary;
  never_empty?: string[];
  beyond_cap_in_folders?: number;
  unfinished: number;
};

export type FileStamp = {
  size: number;
  modifiedAt: string;
};

export type FinalName = {
  file: string;
  name: string;
  isNumbered: boolean;
};

export type FolderCluster = {
  folders: string[];
  fileCounts: number[];
  sampleNames: string[];
  suggestedCanonical: string;
  canonicalIndex: number;
};

export type FolderConsolidationPlan = {
  clusters: FolderCluster[];
};

export type FolderNow = {
  folder: string;
  now: string;
};

export type FoldersGranted = {
  provider: string;
  count: number;
};

export type FoundOperation = {
  id: string;
  sessionId: string;
  fileName: string;
  sourcePath: string;
  targetPath: string;
  renameTo: string | null;
  operationType: "move" | "folder_move" | "consolidate" | "duplicate_move" | "undo_move" | "revert_move";
  createdAt: string;
  undone: boolean;
  folderPath: string;
  prompt: string | null;
};

export type GeneratedRule = {
  name?: string;
  description?: string;
  conditions: ConditionGroup;
  actions: Action[];
  trigger_type?: string;
  number?: number;
};

export type SentGeneratedRule = {
  name?: string | null;
  description?: string | null;
  conditions?: SentConditionGroup;
  actions?: SentAction[];
  trigger_type?: string | null;
  rename_examples?: RenameExample[];
  number?: number | null;
};

export type GraphData = {
  nodes: EntityRecord[];
  edges: GraphEdge[];
};

export type GraphEdge = {
  source: string;
  target: string;
  kind: string;
  corroboration: number;
};

export type GraphFileHit = {
  filePath: string;
  fileName: string;
  score: number;
  matchedEntities: EntityBrief[];
};

export type HandoffCandidate = {
  path: string;
  filename: string;
  score: number;
  ext: string;
  size: number;
  mtime: number;
  lastSent?: EarlierSend;
};

export type HandoffContext = {
  context: string;
  identifiers?: string[];
  facets?: HandoffFacets | null;
  destHost?: string | null;
  expectedExt?: string | null;
};

export type HandoffFacets = {
  docType?: string | null;
  docTypeTerms?: string[];
  identifiers?: string[];
  excludeTerms?: string[];
  date?: string | null;
};

export type HistoryEntry = {
  id: string;
  folderPath: string;
  prompt: string | null;
  fileCount: number;
  foldersCreated: number;
  status: "in_progress" | "completed" | "undone";
  createdAt: string;
  undoneAt: string | null;
  durationMs: number | null;
  sessionType: "sort" | "undo" | "revert" | "duplicates" | "rename";
  parentSessionId: string | null;
  lastPreflightAt: string | null;
  lastPreflightRestorable: number | null;
  opsTotal: number;
  opsRestored: number;
  reappliedAfterUndo: boolean;
  duplicatesSetAside: number;
  foldersMoved?: number;
  onlyRenamed?: boolean;
  wasCutOff: boolean;
  isGone?: boolean;
  copiesDeleted?: number;
  emptyFoldersGone?: number;
  namesKept?: number;
  unchanged?: number;
  opsLost?: number;
};

export type HistoryStep = {
  id: string;
  sessionId: string;
  fileName: string;
  sourcePath: string;
  targetPath: string;
  renameTo: string | null;
  operationType: "move" | "folder_move" | "consolidate" | "duplicate_move" | "undo_move" | "revert_move";
  createdAt: string;
  undone: boolean;
  fileSize: number | null;
  fileHash: string | null;
  session: HistoryStepSession;
  folderSourcePath?: string;
  folderTargetPath?: string;
};

export type HistoryStepSession = {
  folderPath: string;
  prompt: string | null;
  createdAt: string;
  sessionType: "sort" | "undo" | "revert" | "duplicates" | "rename";
};

export type IngestDirectoryResult = {
  totalFiles: number;
  processed: number;
  entitiesFound: number;
  relationshipsFound: number;
  errors: string[];
  errorPhrases?: (SaidPhrase | null)[];
  remaining: number;
  stoppedEarly: boolean;
};

export type IngestFileResult = {
  filePath: string;
  entities: EntityTag[];
  relationshipsCount: number;
};

export type IngestionProgress = {
  processed: number;
  total: number;
  currentFile: string;
  entitiesFound: number;
  remaining: number;
  directory: string;
};

export type InstallLocation = {
  shouldOfferMove: boolean;
  kind: "unsupported";
  appPath: string;
  translocated: boolean;
};

export type IntegrationConnected = {
  provider: string | null;
  connection_id: string | null;
  label: string | null;
  error: string | null;
  ticket: string | null;
};

export type InterruptedUndo = {
  kind: "session" | "restore_everything";
  sessionId: string | null;
  startedAt: string;
  label: string;
  folderPath: string;
  restoredSoFar: number;
  total: number | null;
  prompt?: string;
  folders?: number;
};

export type InviteReceived = {
  token: string;
};

export type KgSourceFile = {
  path: string;
  name: string;
};

export type KgStats = {
  entityCount: number;
  relationshipCount: number;
  fileCount: number;
};

export type KgSyncResult = {
  pushed: number;
  pulled: number;
  conflicts: number;
  errors: string[];
  errorPhrases?: (SaidPhrase | null)[];
};

export type KgSyncStatus = {
  pendingEvents: number;
  lastSyncAt: string | null;
  vectorClock: { [key: string]: string };
};

export type KnownContent = {
  entities: EntityRef[];
  readiness: "ready" | "pending" | "unreadable" | "metadata";
  readinessReason: "extracted_content" | "not_read" | "read_failed" | "analysis_disabled" | "unavailable" | "cloud_only" | "empty_or_too_large" | "unsupported_type";
};

export type LastMonth = {
  filesLast30d: number;
  sortsLast30d: number;
  automatedFilesLast30d: number;
};

export type LeftInPlaceItem = {
  file: string;
  reason?: string;
  reasonPhrase?: SaidPhrase;
  sourcePath?: string;
  targetFolder?: string;
};

export type SentLeftInPlaceItem = {
  file: string;
  reason?: string | null;
  reasonPhrase?: SaidPhrase;
  sourcePath?: string | null;
  targetFolder?: string | null;
};

export type LlmSettingsView = {
  strategy: "cloud" | "ollama" | "lmstudio" | "byok" | "unreadable";
  byokProvider: string;
  openaiKeyPreview: string;
  anthropicKeyPreview: string;
  openrouterKeyPreview: string;
  ollamaModel: string;
  openaiModel: string;
  anthropicModel: string;
  openrouterModel: string;
  lmstudioHost: string;
  lmstudioModel: string;
};

export type LmStudioModel = {
  name: string;
};

export type MeantMove = {
  from: string;
  to: string;
};

export type MetadataSignal = {
  signal: string;
  reason: string;
};

export type MoveRequest = {
  sourcePath: string;
  targetFolder: string;
  numberIfTaken?: boolean;
};

export type MoveResult = {
  sessionId: string | null;
  movedItems: number;
  skippedItems: number;
  failedItems: number;
  errors: string[];
  errorPhrases?: (SaidPhrase | null)[];
  cancelled: boolean;
};

export type OcrStatus = {
  enabled: boolean;
  backendAvailable: boolean;
};

export type OllamaBenchmark = {
  avgTokensPerSec: number;
  canRunLocally: boolean;
  model: string;
  rating: string;
  recommendation: string;
  recommendationPhrase?: SaidPhrase;
  tests: BenchmarkTest[];
  testsPassed: number;
  testsTotal: number;
};

export type OllamaModel = {
  family: string;
  name: string;
  parameterSize: string;
  size: number;
};

export type OnboardingFolder = {
  name: string;
  path: string;
  fileCount: number;
};

export type OsInfo = {
  os: string;
  version: string;
  arch: string;
};

export type PackCreator = {
  id: string;
  username: string | null;
  packs_count: number | null;
};

export type PathConflict = {
  existingFilePath: string;
  existingFileSize: number | null;
  mustStay?: boolean;
};

export type PathHistory = {
  filePath: string;
  history: HistoryStep[];
  historyCount: number;
};

export type PickerResult = {
  provider: string;
  folder_id: string | null;
  folder_name: string | null;
};

export type PlanChange = {
  sortingPlan: SortingPlan[];
  leftInPlace: LeftInPlaceItem[];
  refused: LeftInPlaceItem[];
  message: string | null;
  undo: boolean;
  newPlan: string | null;
  untold: number;
  unmet?: string[];
};

export type PlannedFile = {
  file: string;
  target: string;
};

export type PreflightEntry = {
  operationId: string;
  fileName: string;
  recordedTarget: string;
  actualLocation: string | null;
  undoDestination: string;
  status: "ok" | "modified_externally" | "moved_by_later_sort" | "traced_and_found" | "missing" | "conflict";
  conflictDetail: PathConflict | null;
  missingReason?: "found_elsewhere" | "deleted_from_duplicates" | "must_stay";
  whyItStays?: string;
  whyItStaysPhrase?: SaidPhrase;
  waitsFor?: string;
  isFolder?: boolean;
  isModified?: boolean;
};

export type PreflightResult = {
  sessionId: string;
  cancelled?: boolean;
  canProceed: boolean;
  isTopOfStack: boolean;
  totalOperations: number;
  others?: number;
  folderNow?: FolderNow;
  operations: PreflightEntry[];
  blockers: string[];
  blockerPhrases?: (SaidPhrase | null)[];
  warnings: string[];
  warningPhrases?: (SaidPhrase | null)[];
};

export type PreviewCounts = {
  files: number;
  ruleRows: number;
  aiRows: number;
  fallbackRows: number;
  refinedRows: number;
  leftovers: number;
  carriedOver: number;
  cappedByDaily: number;
  skippedAlreadyFiled: number;
  skippedAiOutput: number;
};

export type PreviewRow = {
  rowId: string;
  sourcePath: string;
  fileName: string;
  kind: "rule" | "ai" | "fallback";
  label: string;
  ruleNames: string[];
  ruleActions: ActionDescription[];
  rulesPending: boolean;
  targetFolder: string | null;
  targetRelative: string | null;
  aiRefined: boolean;
  ruleFolder: string | null;
  reason: string | null;
  reasonPhrase?: SaidPhrase;
  moves: boolean;
  fileStamp: string | null;
};

export type ProfileNames = {
  first_name: string;
  last_name: string;
};

export type ProgramFolderScanResult = {
  folders: string[];
  rootLibraries: number;
  cancelled: boolean;
};

export type PromptRecommendation = {
  shouldSuggest: boolean;
  originalPrompt: string;
  suggestedPrompt: string | null;
  reason: string | null;
  capabilities: string[];
};

export type PromptValidation = {
  valid: boolean;
  reason: string | null;
  suggestedPrompt: string | null;
  category: string | null;
};

export type RefusedFile = {
  path: string;
  reason: string;
  reasonPhrase?: SaidPhrase;
};

export type RelayStatus = {
  opted_in: boolean;
  enrolled: boolean;
  device_name: string | null;
};

export type RenameExample = {
  from: string;
  to: string;
};

export type RenameRequest = {
  sourcePath: string;
  newName: string;
  isFolder?: boolean;
};

export type RenameResult = {
  sessionId: string | null;
  renamedFiles: number;
  skippedFiles: number;
  failedFiles: number;
  errors: string[];
  errorPhrases?: (SaidPhrase | null)[];
  cancelled: boolean;
};

export type RenamedFile = {
  old_path: string;
  new_path: string;
  space_id: string;
};

export type RestorePreview = {
  sessions: number;
  automationSessions: number;
  duplicatesSessions: number;
  uploadSessions: number;
  sortSessions: number;
  files: number;
  folders?: number;
  filesReady: number;
  filesNeedingSearch: number;
  filesWhoseSpotIsTaken: number;
  filesAlreadyDeleted: number;
  filesStaying: number;
  foldersWhoseSpotIsTaken?: number;
  foldersStaying?: number;
  foldersNotFound?: number;
  onlyMarked?: number;
  foldersNow?: FolderNow[];
  otherFolder?: string;
  errors: string[];
  errorPhrases?: (SaidPhrase | null)[];
  oldestChange: string | null;
  newestChange: string | null;
  checkedAt?: string;
};

export type RestoreResult = {
  undoSessionId?: string;
  sessionsConsidered?: number;
  sessionsRestored: number;
  filesRestored: number;
  foldersRestored?: number;
  filesRenamed?: number;
  filesSkipped: number;
  filesAlreadyDeleted: number;
  filesFailed: number;
  foldersStaying?: number;
  foldersNotFound?: number;
  foldersNow?: FolderNow[];
  cancelled: boolean;
  errors: string[];
  errorPhrases?: (SaidPhrase | null)[];
  durationMs?: number;
  statusMessage: string;
};

export type RowOverride = {
  rowId: string;
  targetRelative: string;
};

export type Rule = {
  id: string | null;
  name: string;
  description: string | null;
  enabled: boolean;
  priority: number;
  stopOnMatch: boolean;
  scopeFolderPath: string | null;
  scopeGlobPattern: string | null;
  triggerType: "manual" | "on_change" | "once";
  conditions: ConditionGroup;
  actions: Action[];
  elseRuleId: string | null;
  isPublic: boolean;
  isTemplate: boolean;
  schemaVersion: number;
  createdAt: string | null;
  updatedAt: string | null;
  lastExecutedAt: string | null;
};

export type SentRule = {
  id?: string | null;
  name: string;
  description?: string | null;
  enabled: boolean;
  priority?: number;
  stopOnMatch?: boolean;
  scopeFolderPath?: string | null;
  scopeGlobPattern?: string | null;
  triggerType?: "manual" | "on_change" | "once";
  conditions?: SentConditionGroup;
  actions?: SentAction[];
  elseRuleId?: string | null;
  isPublic?: boolean;
  isTemplate?: boolean;
  schemaVersion?: number;
  createdAt?: string | null;
  updatedAt?: string | null;
  lastExecutedAt?: string | null;
};

export type RuleActionLog = {
  filePath: string;
  actionType: string;
  status: "success" | "skipped" | "failed";
  details: Json;
};

export type RuleDryRunResult = {
  ruleId: string;
  ruleName: string;
  filesEvaluated: number;
  filesMatched: number;
  actionsPreview: FileActionPreview[];
  warnings: string[];
  warningPhrases?: (SaidPhrase | null)[];
  conditionStats: ConditionStat[];
};

export type RulePack = {
  id: string;
  name: string;
  description: string | null;
  author: string | null;
  rules_count: number | null;
  votes: number | null;
  user_voted: boolean | null;
  created_at: string | null;
  has_imported: boolean;
  update_available: boolean;
  is_own: boolean;
  rules: Json[] | null;
};

export type RulePackSummary = {
  id: string;
  name: string;
  description: string | null;
  author: string | null;
  rules_count: number | null;
  votes: number | null;
  user_voted: boolean | null;
  created_at: string | null;
  has_imported: boolean;
  update_available: boolean;
  is_own: boolean;
};

export type RuleProgress = {
  taskId: string;
  phase: "checking" | "backup" | "changing";
  processed: number;
  total: number;
};

export type RuleRunResult = {
  ruleId: string;
  sessionId: string;
  ruleName: string;
  filesEvaluated: number;
  filesMatched: number;
  filesProcessed: number;
  filesSkipped: number;
  filesAlreadyProcessed: number;
  filesFailed: number;
  filesMissing: number;
  status: "success" | "partial" | "no_match" | "skipped" | "needs_confirmation";
  errorMessage: string | null;
  errorMessagePhrase?: SaidPhrase;
  actionLogs: RuleActionLog[];
  matchedPaths: string[];
  missingPaths: string[];
  broadMatch?: BroadMatchConfirmation;
};

export type RuleSaveResult = {
  rule: Rule;
  warnings: string[];
  warningPhrases?: (SaidPhrase | null)[];
};

export type RuleSuggestion = {
  id: string;
  suggestionType: string;
  title: string;
  description: string;
  actionLabel: string;
  modification?: Json;
};

export type RuleSyncResult = {
  pushed: number;
  pulled: number;
  conflicts: number;
  deleted: number;
  removed: number;
  errors: string[];
  errorPhrases?: (SaidPhrase | null)[];
};

export type RulesDryRunSummary = {
  rulesRun: number;
  filesMatched: number;
  filesMoved: number;
  filesChangedInPlace: number;
  sourceFolderCount: number;
  destinations: DryRunDestination[];
  destinationCount: number;
  destinationsTruncated: boolean;
  rulesEvaluated: boolean;
  warnings: string[];
  warningPhrases?: (SaidPhrase | null)[];
};

export type RulesRunResult = {
  results: RuleRunResult[];
  rulesRun: number;
  filesEvaluated: number;
  filesMatched: number;
  filesProcessed: number;
  filesSkipped: number;
  filesAlreadyProcessed: number;
  filesFailed: number;
  filesMissing: number;
  filesChanged: number;
  errorMessage: string | null;
  errorMessagePhrase?: SaidPhrase;
};

export type RulesThenAiRunDetail = {
  preview: CombinedPreview;
  result: AiStepApplyResult | null;
};

export type RunningUndo = {
  kind: "session" | "restore_everything" | "file_revert";
  taskId: string;
  sessionId: string | null;
  startedAt: string;
  elapsedMs: number;
  processed: number;
  total: number;
  stage: string;
  sinceProgressMs: number;
};

export type SaveLlmSettingsRequest = {
  strategy: "cloud" | "ollama" | "lmstudio" | "byok" | "unreadable";
  byokProvider?: string | null;
  openaiApiKey?: string | null;
  anthropicApiKey?: string | null;
  openrouterApiKey?: string | null;
  ollamaModel?: string | null;
  openaiModel?: string | null;
  anthropicModel?: string | null;
  openrouterModel?: string | null;
  lmstudioHost?: string | null;
  lmstudioModel?: string | null;
};

export type SavedAuth = {
  access_token: string;
  refresh_token: string;
  email: string;
};

export type SearchIndexReport = {
  contentRows: number;
  indexedRows: number;
  restoredPaths?: number;
  status: "healthy" | "repaired" | "unrepairable";
};

export type SelfUpdateCheck = {
  viable: boolean;
  reason: "not_a_release" | "read_only" | "other_files" | null;
  appPath: string;
};

export type ServerStatus = {
  error?: string;
  host?: string;
  running: boolean;
};

export type SessionDetails = {
  sessionId: string;
  operations: SessionOperation[];
  operationCount: number;
};

export type SessionOperation = {
  id: string;
  sessionId: string;
  fileName: string;
  sourcePath: string;
  targetPath: string;
  renameTo: string | null;
  operationType: "move" | "folder_move" | "consolidate" | "duplicate_move" | "undo_move" | "revert_move";
  createdAt: string;
  undone: boolean;
  currentPath?: string;
  whyItStays?: string;
  whyItStaysPhrase?: SaidPhrase;
};

export type SetAsideCriteria = {
  modifiedBeforeMs?: number | null;
  largerThanBytes?: number | null;
  extensions?: string[] | null;
  includeSubfolders?: boolean;
  intoFolder?: string | null;
};

export type SetAsideFolder = {
  relDir: string;
  files: number;
};

export type SetAsideMatch = {
  path: string;
  relPath: string;
  size: number;
  modifiedMs: number | null;
  cloudOnly: boolean;
};

export type SetAsideScanResult = {
  rootPath: string;
  filesScanned: number;
  filesInSubfolders: number;
  matches: SetAsideMatch[];
  totalMatches: number;
  totalBytes: number;
  localBytes: number;
  folders: SetAsideFolder[];
  skippedPrograms: number;
  rootLibraries: number;
  skippedPackages: number;
  skippedUnreadable: number;
  cancelled: boolean;
  durationMs: number;
};

export type SmartSearchHit = {
  filePath: string;
  fileName: string;
  score: number;
  matchedEntities: EntityBrief[];
  matchReasons: string[];
  matchReasonPhrases?: (SaidPhrase | null)[];
};

export type SmartSearchResponse = {
  results: SmartSearchHit[];
  interpretedQuery: FileQuery | null;
  relaxedConstraints: string[];
  isModelSilent: boolean;
};

export type SortApplyResult = {
  newFolders: string[];
  foldersCreated: number;
  foldersRemoved?: number;
  movedFiles: number;
  renamedFiles: number;
  newNames?: number;
  skippedFiles: number;
  skipped?: string[];
  skippedPhrases?: (SaidPhrase | null)[];
  failedFiles: number;
  notMoved?: string[];
  notMovedPhrases?: (SaidPhrase | null)[];
  statusMessage: string;
  statusMessagePhrase?: SaidPhrase;
  cancelled: boolean;
  restoreIncomplete: boolean;
  backupCreated: boolean;
  backupSkipCause: "skipped_by_user" | "too_large" | "nothing_to_back_up" | null;
  backupTotalBytes: number | null;
  backupLimitBytes: number | null;
  sessionId: string | null;
};

export type SortChoices = {
  language?: string;
  sortedFolder?: string;
  beside?: string[];
  folders?: string[];
  folderNotes?: { [key: string]: string };
  mayRead?: boolean;
  unread?: number;
  hasNoText?: boolean;
};

export type SortHistory = {
  sessions: HistoryEntry[];
  total: number;
  limit: number;
  offset: number;
};

export type SortPlanProgress = {
  phase: "context" | "model";
  processed: number;
  total: number;
  notLocal: number;
};

export type SortPreflightResult = {
  content_depth: ContentDepth;
  metadata_signals: MetadataSignal[];
  summary: string | null;
  scope: SortScope | null;
  in_subfolders: boolean;
  new_names: boolean | null;
  remove_emptied: boolean;
  only_existing: boolean | null;
  by_facts: boolean;
};

export type SortPrepProgress = {
  taskId: string;
  processed: number;
  total: number;
  readOk: number;
  unreadable: number;
  currentFile: string;
  done: boolean;
  abortedReason?: "cancelled" | "errors";
};

export type SortProgress = {
  filesProcessed: number;
  totalFiles: number;
  status: "starting" | "streaming" | "batched" | "done" | "backing_up" | "applying";
  currentFile?: string;
  currentTarget?: string;
  feed?: PlannedFile[];
  feedAt?: number;
  feedCut?: number;
  currentBatch?: number;
  totalBatches?: number;
  skipped?: number;
  resumed?: number;
  phase?: "backup";
  bytesProcessed?: number;
  totalBytes?: number;
  taskId?: string;
};

export type SortRepeat = {
  folderMatchCount: number;
  promptMatchCount: number;
  shouldSuggestAutomation: boolean;
};

export type SortScope = {
  kind: string;
  from: string[];
  to: string[];
  copies_to: string | null;
  reason: string;
};

export type SortSession = {
  id: string;
  folderPath: string;
  prompt: string | null;
  fileCount: number;
  foldersCreated: number;
  status: "in_progress" | "completed" | "undone";
  createdAt: string;
  undoneAt: string | null;
  durationMs: number | null;
  sessionType: "sort" | "undo" | "revert" | "duplicates" | "rename";
  parentSessionId: string | null;
};

export type SortingPlan = {
  file: string;
  targetFolder: string;
  rename: string | null;
  reason: string | null;
  reasonPhrase?: SaidPhrase;
  fallback_routed?: boolean;
  sourcePath?: string;
  fileStamp?: FileStamp;
};

export type SentSortingPlan = {
  file: string;
  targetFolder: string;
  rename?: string | null;
  reason?: string | null;
  reasonPhrase?: SaidPhrase;
  fallback_routed?: boolean | null;
  sourcePath?: string | null;
  fileStamp?: FileStamp | null;
};

export type SortingResult = {
  newFolders: string[];
  sortingPlan: SortingPlan[];
  leftInPlace?: LeftInPlaceItem[];
  error: string | null;
  message: string | null;
  messagePhrase?: SaidPhrase;
};

export type Space = {
  id: string;
  name: string;
  folderPath: string;
  prompt: string;
  ruleIds: string[];
  dateCreated: number;
  lastUsed: number | null;
  includeFileContent: boolean;
  enableFileRenaming: boolean;
  kgIngest: boolean;
  visibility: string;
  paused: boolean;
  autoSort: boolean;
  autoRunOnChange: boolean;
  extractionHints?: string;
};

export type SentSpace = {
  id: string;
  name: string;
  folderPath: string;
  prompt: string;
  ruleIds?: string[];
  dateCreated: number;
  lastUsed?: number | null;
  includeFileContent: boolean;
  enableFileRenaming: boolean;
  kgIngest?: boolean;
  visibility?: string;
  paused?: boolean;
  autoSort?: boolean;
  autoRunOnChange?: boolean;
  extractionHints?: string | null;
};

export type SpaceKgStats = {
  fileCount: number;
  entityCount: number;
  withoutCard: number;
};

export type StoredChatMessage = {
  id: string;
  role: "user" | "assistant" | "system";
  content: string;
  createdAt: string;
};

export type SuggestedTag = {
  name: string;
  color?: number;
  confidence: number;
  source: "heuristic" | "llm";
};

export type SentSuggestedTag = {
  name: string;
  color?: number | null;
  confidence: number;
  source: "heuristic" | "llm";
};

export type SyncHistoryEntry = {
  id: string;
  kind: "event" | "failure";
  operation: string;
  targetType: "entity" | "relationship" | "rule";
  targetId: string;
  success: boolean;
  error: string | null;
  errorPhrase?: SaidPhrase;
  createdAt: string;
};

export type SyncStatus = {
  rulesPending: number;
  rulesFailed: number;
  rulesSynced: number;
  kgEventsCount: number;
  lastSyncAt: string | null;
  lastFailureAt: string | null;
  lastFailureError: string | null;
  lastFailureErrorPhrase?: SaidPhrase;
  correctionsPending: number;
  correctionsElsewhere: { [key: string]: number };
};

export type TagApplyResult = {
  filesProcessed: number;
  filesTagged: number;
  filesFailed: number;
  tagsApplied: number;
  errors: string[];
  errorPhrases?: (SaidPhrase | null)[];
};

export type TagCorpus = {
  sourceFolder: string;
  builtAt: number;
  tags: TagProfile[];
  totalTaggedFiles: number;
  totalFilesSeen: number;
};

export type TagProfile = {
  tagName: string;
  color?: number;
  fileCount: number;
  samplePaths: string[];
  sampleFilenames: string[];
  mimeDistribution: [string, number][];
  keywordDistribution: [string, number][];
  avgSize: number;
  sizeRange: [number, number];
};

export type TagSuggestion = {
  filePath: string;
  fileName: string;
  currentTags: string[];
  suggestions: SuggestedTag[];
  reason?: string;
};

export type SentTagSuggestion = {
  filePath: string;
  fileName: string;
  currentTags: string[];
  suggestions: SentSuggestedTag[];
  reason?: string | null;
};

export type TaxonomyOption = {
  id: number;
  label: string;
  labelPhrase?: SaidPhrase;
  folders: string[];
  top_level: string[];
  templated: boolean;
  named: boolean;
};

export type Template = {
  id: string;
  name: string;
  prompt: string;
  dateCreated: number;
  lastUsed: number | null;
  analyzeContent: boolean;
  enableFileRenaming: boolean;
};

export type SentTemplate = {
  id: string;
  name: string;
  prompt: string;
  dateCreated: number;
  lastUsed?: number | null;
  analyzeContent: boolean;
  enableFileRenaming?: boolean;
};

export type TokenResponse = {
  access_token: string;
  id_token: string | null;
  refresh_token: string | null;
  token_type: string | null;
  expires_in: number | null;
};

export type TopEntity = {
  id: string;
  name: string;
  kind: string;
  fileCount: number;
};

export type UndoProgress = {
  taskId: string;
  phase: "checking" | "searching" | "restoring";
  processed: number;
  total: number;
};

export type UndoResult = {
  undoSessionId: string;
  cancelled: boolean;
  filesRestored: number;
  foldersRestored?: number;
  filesRenamed?: number;
  filesSkipped: number;
  filesAlreadyDeleted: number;
  filesFailed: number;
  foldersStaying?: number;
  foldersNotFound?: number;
  filesTraced: number;
  foldersTraced?: number;
  others?: number;
  directoriesRemoved: number;
  folderNow?: FolderNow;
  errors: string[];
  errorPhrases?: (SaidPhrase | null)[];
  durationMs: number;
  statusMessage: string;
};

export type UndoRunChange = {
  running: boolean;
  kind?: "session" | "restore_everything" | "file_revert";
  taskId?: string;
  sessionId?: string | null;
  startedAt?: string;
  elapsedMs?: number;
  processed?: number;
  total?: number;
  stage?: string;
  sinceProgressMs?: number;
};

export type UpdateOffer = {
  version: string;
  currentVersion: string;
  body: string | null;
  date: string | null;
};

export type UpdateProfileRequest = {
  first_name?: string | null;
  last_name?: string | null;
};

export type UpdateProgress = {
  event: string;
};

export type UserPreferencesRequest = {
  marketing_email?: boolean | null;
  product_announcements?: boolean | null;
};

export type WalkError = {
  path: string;
  message: string;
  os_error: number | null;
  permission_denied: boolean;
};

export type WalkErrorSummary = {
  count: number;
  samples: WalkError[];
};

export type WatchedFile = {
  path: string;
  space_id: string;
};

export type WatcherStatus = {
  active_spaces: number;
  queue_depth: number;
  currently_indexing: string | null;
  files_indexed_since_launch: number;
  events_dropped_since_launch: number;
  unwatched?: { [key: string]: string };
  unwatched_phrases?: { [key: string]: SaidPhrase | null };
};

export const phrases = {
  "account.no_device_id": "This computer’s id can’t be read or kept: {cause}",
  // Fixed: "Preferences endpoint not available yet."
  "account.no_preferences": "The service behind your account can’t keep these choices yet.",
  "account.not_renewed": "{cause}",
  "account.sign_in_for_preferences": "You must be signed in to update preferences.",
  "account.sign_in_for_profile": "You must be signed in to edit your profile.",
  "account.sign_in_over": "{cause}",
  "account.signed_out_meanwhile": "You were signed out meanwhile.",
  // Fixed: "Failed to clear auth: {cause}"
  "account.still_signed_in": "You could not be signed out: {cause}",
  // Fixed: "AUTH_EXPIRED_401"
  "account.token_run_out": "Your session expired. Please sign in again to continue.",
  // Fixed: "Failed to open URL: {cause}"
  "address.not_opened": "The page could not be opened: {cause}",
  "address.nothing_opens_it": "No program on this computer opens it",
  // Fixed: "Failed to open URL: only web and mail addresses can be opened"
  "address.wrong": "Only web and mail addresses can be opened.",
  // Fixed: "Stopped"
  "ai_step.apply_stopped": "This was stopped while it waited for other work on your files to finish.",
  // Fixed: "AI_STEP_NOT_RUN: busy"
  "ai_step.busy": "The AI step is already working on this folder. Try again in a moment.",
  // Fixed: "AI_STEP_DB: {cause}"
  "ai_step.database_failed": "The local database could not save this: {cause}",
  "ai_step.did_not_run": "The AI step did not run: {cause}",
  "ai_step.drive_away": "The drive of this folder is not connected, so nothing was moved.",
  // Fixed: "AI_STEP_DAILY_CAP: files"
  "ai_step.files_used_up": "Today's file limit for the AI step is used up. It resets tomorrow, or you can raise the limit below.",
  "ai_step.folder_outside": "“{folder}” lies outside this folder, so the AI can't use it. Nothing was saved.",
  "ai_step.names_no_file": "The model's answer named none of the files.",
  // Fixed: "{details}"
  "ai_step.no_backup": "The backup before moving failed, so the AI moves did not run. Run a new preview to try again, or turn off pre-sort backups in Settings.",
  // Fixed: "AI_STEP_PROMPT_REQUIRED: tell the AI step how to sort the files your rules leave over."
  "ai_step.no_prompt": "Write an instruction for the AI before turning the step on.",
  // Fixed: "AI_STEP_NOT_RUN: not_active"
  "ai_step.not_active": "The AI step is off for this folder.",
  // Fixed: "AI_STEP_NOT_RUN: space_not_on_change"
  "ai_step.not_on_change": "This folder does not run rules when files are added, so nothing is waiting.",
  // Fixed: "AI_STEP_FAILED: the AI step could not sort these files."
  "ai_step.not_sorted": "The AI step could not sort these files. Try again, or choose another model.",
  "ai_step.not_sure": "The AI step was not sure about this file.",
  // Fixed: "AI_STEP_AUTO_APPLY_NEEDS_APPROVAL: approve one AI step batch by hand before turning on automatic apply."
  "ai_step.nothing_approved": "Approve one batch by hand before turning on auto-apply.",
  // Fixed: "AI_STEP_NOT_RUN: nothing_left"
  "ai_step.nothing_left": "No waiting files are left to sort.",
  // Fixed: "Only its rule files into {folder}; the AI step was not sure where else this belongs."
  "ai_step.only_for_rules": "Only rules put files into {folder}, and the AI was not sure where else this belongs.",
  // Fixed: "The automations have changed since this preview, so nothing was moved. Run a new preview."
  "ai_step.rules_changed": "The rules have changed since this preview, so nothing was moved. Run a new preview.",
  // Fixed: "AI_STEP_RUN_NOT_FOUND: that preview no longer exists."
  "ai_step.run_gone": "That preview no longer exists. Run a new preview.",
  // Fixed: "AI_STEP_RUN_NOT_PENDING: this preview is already {status}."
  "ai_step.run_settled": "That preview was already applied or dismissed. Run a new preview.",
  // Fixed: "AI_STEP_NOT_RUN: drive_away"
  "ai_step.space_drive_away": "The drive with this folder is not connected. Its files wait until it is back.",
  // Fixed: "AI_STEP_SPACE_NOT_FOUND: that Space no longer exists."
  "ai_step.space_gone": "This folder is no longer in your list.",
  // Fixed: "AI_STEP_DAILY_CAP: tokens"
  "ai_step.tokens_used_up": "Today's AI usage limit for this folder is used up. It resets tomorrow, or you can raise the limit below.",
  // Fixed: "permission denied at {place}: {cause}"
  "apply.denied": "{place}: {cause}",
  // Fixed: "io error at {place}: {cause}"
  "apply.io_failed": "{place}: {cause}",
  // Fixed: "Could not record these moves in History, so nothing was moved: {cause}"
  "apply.moves_not_recorded": "These moves could not be recorded in Activity, so nothing was moved: {cause}",
  // Fixed: "Refusing to move items in {folder}: it is {reason}."
  "apply.moves_refused": "Quorva doesn’t move files in {folder}: it is {reason}.",
  // Fixed: "pre-sort backup failed, nothing was moved: {cause}"
  "apply.no_backup": "No backup could be made, so nothing was moved: {cause}",
  // Fixed: "Base path is not a directory: {folder}"
  "apply.no_folder": "{folder} is not a folder.",
  // Fixed: "not found at {place}: {cause}"
  "apply.not_found": "{place} is no longer there.",
  // Fixed: "A destination does not match the folder roots in your prompt. Review the preview before applying."
  "apply.other_roots": "A file would go into a folder that your instructions don’t name. Review the preview before applying.",
  // Fixed: "Could not record these renames in History, so nothing was renamed: {cause}"
  "apply.renames_not_recorded": "These new names could not be recorded in Activity, so nothing was renamed: {cause}",
  // Fixed: "Refusing to rename files in {folder}: it is {reason}."
  "apply.renames_refused": "Quorva doesn’t rename files in {folder}: it is {reason}.",
  // Fixed: "Refusing to sort {folder} — it is {reason}."
  "apply.sort_refused": "Quorva doesn’t move files in {folder}: it is {reason}.",
  // Fixed: "Failed to delete conversation: {cause}"
  "assistant.conversation_not_deleted": "{cause}",
  // Fixed: "Failed to get conversation: {cause}"
  "assistant.conversation_not_read": "{cause}",
  // Fixed: "Failed to save conversation: {cause}"
  "assistant.conversation_not_saved": "{cause}",
  // Fixed: "Failed to get chat history: {cause}"
  "assistant.conversations_not_listed": "{cause}",
  // Fixed: "Failed to save message: {cause}"
  "assistant.message_not_saved": "{cause}",
  "backup.archive_too_large": "The archive is too large",
  // Fixed: "{details}"
  "backup.cannot_grow": "The earlier backup of this sort is damaged, so nothing can be added to it.",
  // Fixed: "Failed to read {file} from {place}: {details}"
  "backup.copy_damaged": "The copy of {file} in the backup is damaged.",
  // Fixed: "Failed to read {file} from backup: {cause}"
  "backup.copy_unreadable": "{file} could not be read from the backup: {cause}",
  // Fixed: "{details}"
  "backup.damaged": "The backup is damaged.",
  // Fixed: "Could not read earlier moves for this backup: {details}"
  "backup.earlier_moves_unknown": "Activity could not be read.",
  // Fixed: "Failed to write {file}: {cause}"
  "backup.file_not_written": "{file} could not be written: {cause}",
  // Fixed: "{copies} of {total} files could not be copied ({errors})"
  "backup.files_not_copied": "{copies} of {total} files could not be copied, the first of them {file}: {cause}",
  "backup.folder_in_place": "a folder occupies the file's original location",
  // Fixed: "Failed to create dir {folder}: {cause}"
  "backup.folder_not_made": "The folder {folder} could not be created: {cause}",
  // Fixed: "Backup not found for session {session}"
  "backup.gone": "This backup is no longer there.",
  // Fixed: "{details}: {cause}"
  "backup.not_stored": "The backup could not be written: {cause}",
  // Fixed: "Refusing to restore into {folder}: {reason}"
  "backup.restore_refused": "Quorva doesn’t restore files into {folder}: it is {reason}.",
  // Fixed: "{details}: {cause}"
  "backup.unreadable": "The backup could not be read: {cause}",
  // Fixed: "{details}: {file}"
  "backup.unsafe_entry": "{file} was left out, because its place is outside the folder.",
  "benchmark.failed": "All tests failed. This model may not be compatible.",
  "benchmark.fair": "Usable but may feel slow with large batches of files.",
  "benchmark.good": "Good performance. This model will work well.",
  "benchmark.great": "Excellent performance. This model runs great on your machine.",
  "benchmark.slow": "Very slow. Consider a smaller model or using Quorva Cloud.",
  "benchmark.too_slow": "Too slow for practical use. Try a smaller model.",
  "change.ahead": "The clock of its computer is more than a day ahead of this one’s.",
  "change.unreadable_time": "Its time can’t be read.",
  "clio.account_changed": "Another Clio account was connected meanwhile.",
  "clio.archive_outside": "The file stays where it is, because “Quorva Uploaded” leads out of the folder that you chose.",
  "clio.archiving_failed": "The file can’t be moved to “Quorva Uploaded”: {cause}",
  "clio.busy.one": "Clio was asked too often. It answers again in {count} minute.",
  "clio.busy.other": "Clio was asked too often. It answers again in {count} minutes.",
  "clio.changed_in_queue": "The file has changed since you chose its matter.",
  "clio.changed_since_upload": "The file stays where it is, because it changed after it was uploaded.",
  "clio.changed_while_sent": "The file changed while it was uploaded.",
  "clio.connection_not_kept": "The connection to Clio can’t be kept on this computer: {cause}",
  "clio.connection_not_removed": "The connection to Clio can’t be removed from this computer: {cause}",
  "clio.file_unreadable": "The file can’t be read: {cause}",
  "clio.gone_since_upload": "The file is no longer where it was uploaded from.",
  "clio.is_link": "The file stays where it is, because it is a link.",
  "clio.is_no_file": "It stays where it is, because it is not a regular file.",
  // Fixed: "upload not confirmed: {why}"
  "clio.not_confirmed": "Clio may have this file already. Uploading it again is safe: Quorva asks Clio first, and adds nothing twice. ({why})",
  // Fixed: "clio auth missing locally"
  "clio.not_connected": "Clio is not connected. Connect it on the Integrations page, then try again.",
  "clio.not_matched": "The language model could not choose matters: {cause}",
  "clio.not_whole": "Clio has not confirmed that the whole document arrived.",
  "clio.of_other_account": "The file was meant for another Clio account.",
  "clio.outside_folder": "The file stays where it is, because it lies outside the folder that you chose.",
  "clio.protected_root": "The file stays where it is, because Quorva moves nothing in {folder}.",
  // Fixed: "clio asked for re-authentication"
  "clio.reconnect": "Clio is asking you to reconnect. Disconnect and reconnect from the Integrations page, then try again.",
  // Fixed: "{step}: {cause}"
  "clio.records_failed": "Quorva can’t use its own records about Clio: {cause}",
  "clio.says": "Clio says: “{words}”",
  // Fixed: "already uploaded to matter {matter}"
  "clio.sent_before": "This file was uploaded to {matter} before, and was not sent again.",
  "clio.silent": "Clio doesn’t answer: {cause}",
  "clio.storage_refused": "Clio’s storage refused the file: {answer}",
  "clio.unknown_region": "Quorva doesn’t know Clio’s region “{region}”.",
  "clio.unreadable": "Clio gave an answer that can’t be read.",
  "clio.unsafe_address": "Clio named an address that isn’t safe, so nothing was sent there.",
  // Fixed: "between"
  "comparator.between": "is between",
  "comparator.contains": "contains",
  // Fixed: "ends_with"
  "comparator.ends_with": "ends with",
  "comparator.equals": "equals",
  // Fixed: "exists"
  "comparator.exists": "has a value",
  // Fixed: "gt"
  "comparator.gt": "greater than",
  // Fixed: "gte"
  "comparator.gte": "at least",
  // Fixed: "in"
  "comparator.in": "is one of",
  // Fixed: "lt"
  "comparator.lt": "less than",
  // Fixed: "lte"
  "comparator.lte": "at most",
  // Fixed: "matches_wildcard"
  "comparator.matches_wildcard": "matches pattern",
  // Fixed: "newer_than"
  "comparator.newer_than": "newer than",
  // Fixed: "not_contains"
  "comparator.not_contains": "does not contain",
  // Fixed: "not_equals"
  "comparator.not_equals": "does not equal",
  // Fixed: "not_exists"
  "comparator.not_exists": "has no value",
  // Fixed: "not_in"
  "comparator.not_in": "is none of",
  // Fixed: "older_than"
  "comparator.older_than": "older than",
  // Fixed: "regex"
  "comparator.regex": "matches regex",
  // Fixed: "starts_with"
  "comparator.starts_with": "starts with",
  // Fixed: "Consent required — Terms of Service not accepted"
  "consent.missing": "Please agree to the Terms of Service and the Privacy Policy first.",
  // Fixed: "Consent required — failed to read setting: {details}"
  "consent.unreadable": "Quorva can’t tell whether you have agreed to the Terms of Service: {details}",
  "database.already_encrypted": "Database is already encrypted",
  "database.closed": "Quorva may not read or write its database. Check the rights of that file and its folder.",
  "database.damaged": "Quorva’s database is damaged, or was encrypted on another computer. Quit Quorva and start it again to see what can be done.",
  "database.failed": "Quorva’s database failed: {words}",
  "database.held": "Quorva’s database is busy, perhaps with another Quorva that still runs. Try again in a moment.",
  "database.in_use": "Another program has the database open. Close it and try again.",
  "database.not_encrypted": "Encryption export failed: {cause}",
  "database.not_replaced": "Failed to replace DB with encrypted copy: {cause}",
  "dialog.cancel": "Cancel",
  "dialog.choose_folder": "Choose a folder",
  "dialog.close": "Close",
  "dialog.nothing_chosen": "No folder selected",
  "dialog.open": "Open",
  "documents.damaged": "The file is damaged, or is not what its name says.",
  "documents.needs_password": "The file is protected by a password",
  "documents.no_pdf_reader": "Quorva’s reader of PDF files doesn’t start. Installing Quorva again may help.",
  "drive.lost_while_sorting": "{cause} Some files may have moved. Apply again to do the rest, or undo the sort.",
  "drive.lost_while_undoing": "{cause} Some files may be back. Undo again to bring back the rest.",
  "drive.no_folder": "There is no such folder in My Drive.",
  "drive.no_place_for_some.one": "The language model found no place for {count} of the files. It stays where it is.",
  "drive.no_place_for_some.other": "The language model found no place for {count} of the files. They stay where they are.",
  "drive.no_sort": "There is no such sort.",
  "drive.no_usable_plan": "The language model gave no usable plan. Nothing was moved. Try again, or choose another model.",
  "drive.not_applied": "This sort was never applied.",
  "drive.nothing_to_move": "There are no files to move in this folder.",
  "drive.only_simple_sorts": "Without a language model only \"Sort by file type\" and \"Sort by date\" are understood. To sort by your own instructions, start Ollama or LM Studio where Quorva's service runs.",
  "drive.other_drive": "This sort belongs to the Drive of {user}, which is not connected now.",
  "drive.picker_too_old": "This page was good for ten minutes. In Quorva, press \"Sort a folder\" again.",
  "drive.sort_undone": "This sort was undone. Preview the folder again to sort it.",
  "drive.sorted_without_model": "No language model answered, so files are grouped by type and date. To sort by your own instructions, start Ollama or LM Studio where Quorva's service runs.",
  "drive.tell_how": "Tell Quorva how to organize the folder first.",
  "drive.too_large.one": "This folder is too large for one sort. The plan is about its first file; sort it again for the rest.",
  "drive.too_large.other": "This folder is too large for one sort. The plan is about its first {count} files; sort it again for the rest.",
  // Fixed: "duplicates_error:bad_selection"
  "duplicates.bad_selection": "The selected copies have changed since they were checked, so nothing was moved. Preview the folder again.",
  // Fixed: "duplicates_error:cannot_create_folder"
  "duplicates.cannot_create_folder": "Quorva could not create the _Duplicates folder. Check that you have permission to write to this folder.",
  // Fixed: "duplicates_error:inside_duplicates"
  "duplicates.inside_duplicates": "This folder contains copies that were already set aside. Choose its parent folder.",
  // Fixed: "duplicates_error:ledger"
  "duplicates.ledger": "Quorva could not record this in Activity, so nothing was moved. Try again.",
  // Fixed: "duplicates_error:not_found"
  "duplicates.not_found": "That folder is no longer there. Choose it again.",
  // Fixed: "duplicates_error:protected:{reason}"
  "duplicates.protected": "Quorva does not look for duplicates here: this is {reason}.",
  // Fixed: "duplicates_error:scan_expired"
  "duplicates.scan_expired": "The duplicates check is out of date, for example because Quorva restarted, so nothing was moved. Preview the folder again to check it afresh.",
  "entity.name_taken": "An entity with that name already exists. Edit that one, or delete this one instead.",
  "entity.not_found": "Entity not found",
  // Fixed: "file.exif.make"
  "field.camera_make": "Camera make",
  // Fixed: "file.exif.model"
  "field.camera_model": "Camera model",
  // Fixed: "file.exif.city"
  "field.city": "City",
  // Fixed: "file.content"
  "field.content": "File content",
  // Fixed: "file.exif.country"
  "field.country": "Country",
  // Fixed: "file.created"
  "field.created": "Date created",
  // Fixed: "file.extension"
  "field.extension": "File extension",
  // Fixed: "file.folder"
  "field.folder": "Folder",
  // Fixed: "file.image.height"
  "field.image_height": "Image height",
  // Fixed: "file.image.width"
  "field.image_width": "Image width",
  // Fixed: "file.exif.latitude"
  "field.latitude": "Latitude",
  // Fixed: "file.exif.longitude"
  "field.longitude": "Longitude",
  // Fixed: "file.modified"
  "field.modified": "Date modified",
  // Fixed: "file.name"
  "field.name": "File name",
  // Fixed: "file.opened"
  "field.opened": "Date opened",
  // Fixed: "file.size"
  "field.size": "File size",
  // Fixed: "file.exif.state"
  "field.state": "State or region",
  // Fixed: "file.macos.tags"
  "field.tags": "Tag",
  // Fixed: "file.exif.datetime"
  "field.taken": "EXIF date",
  // Fixed: "file.type"
  "field.type": "Media type (MIME)",
  // Fixed: "file.video.height"
  "field.video_height": "Video height",
  // Fixed: "file.video.orientation"
  "field.video_orientation": "Video orientation",
  // Fixed: "file.video.width"
  "field.video_width": "Video width",
  // Fixed: "An automation is still moving files."
  "files.automation_moving": "A rule is still moving files.",
  "files.clean_up_moving": "A folder clean-up is still moving files.",
  "files.copies_moving": "Find duplicates is still moving copies.",
  "files.gone": "File not found: {file}",
  // Fixed: "File does not exist: {file}"
  "files.missing": "File not found: {file}",
  "files.move_running": "A move is still running.",
  // Fixed: "could not find a free name for {file} after {tries} attempts"
  "files.no_free_name": "no free name was found for {file}",
  "files.no_longer_there": "That file is no longer at {file}",
  // Fixed: "Failed to open file: {cause}"
  "files.not_opened": "{cause}",
  // Fixed: "Failed to show the file in its folder: {cause}"
  "files.not_shown": "{cause}",
  "files.rename_running": "A rename is still running.",
  "files.restore_running": "A restore from backup is still running.",
  "files.sort_moving": "A sort is still moving files.",
  "files.undo_running": "An undo is still putting files back. Wait for it to finish, or stop it, then try again. Nothing was changed.",
  "folder.drive_away": "The drive of {folder} is not connected. Connect it, then try again.",
  // Fixed: "Directory does not exist: {folder}"
  "folder.gone": "There is no folder {folder}.",
  // Fixed: "Path is not a directory: {folder}"
  "folder.is_none": "{folder} is not a folder.",
  // Fixed: "Failed to open folder: {cause}"
  "folder.not_opened": "{cause}",
  // Fixed: "Path does not exist: {folder}"
  "folder.path_gone": "There is nothing at {folder}.",
  // Fixed: "Refusing to organize {folder} — it is {reason}. Choose a regular folder like Downloads, Documents, or a project folder."
  "folder.refused": "Quorva doesn’t organize {folder}: it is {reason}. Choose an ordinary folder, such as Downloads, Documents, or one for a project.",
  // Fixed: "Failed to canonicalize path: {cause}"
  "folder.unresolved": "The folder can’t be found: {cause}",
  // Fixed: "Another run is still working on this entry of History."
  "history.entry_in_use": "Another run is still working on this entry of Activity.",
  "history.folder_to_other_disk": "Folders cannot be moved to another disk",
  // Fixed: "History cannot record it: {cause}"
  "history.move_not_recorded": "Activity cannot record it: {cause}",
  // Fixed: "History cannot record a name with such characters"
  "history.name_not_recorded": "Activity cannot record a name with such characters",
  // Fixed: "History has no entry to go on with."
  "history.no_entry_to_continue": "Activity has no entry to go on with.",
  // Fixed: "Could not record this in History, so nothing was moved: {cause}"
  "history.not_recorded": "This could not be recorded in Activity, so nothing was moved: {cause}",
  "history.target_drive_away": "The drive of that folder is not connected",
  "history.target_gone": "{folder} was moved, renamed or deleted, or its drive is not connected",
  // Fixed: "{details}: {cause}"
  "history.unreadable": "Activity could not be read: {cause}",
  "integration.about_clio": "Match documents to your firm's matters, review each one, and upload them to Clio.",
  "integration.about_drive": "Sort a folder in Google Drive where it is. You see the plan first, and can undo it.",
  "integration.about_zotero": "File a folder of PDF papers into your Zotero collections, each with its citation.",
  "integration.client_refused": "{maker} does not accept the client_id and client_secret in settings.json.",
  "integration.connect_again": "The sign-in is no longer good. Please connect again.",
  "integration.drive_not_allowed": "Quorva was not allowed to see your Drive. Connect again, and leave its box ticked.",
  "integration.needs_reauth": "Quorva's access to {name} has ended. Please reconnect it under Integrations.",
  "integration.no_connection": "There is no such connection.",
  "integration.no_wish": "There is no such request.",
  "integration.not_connected": "{name} is not connected.",
  "integration.not_from_clio": "Press \"Open in Quorva\" on the matter in Clio again. That needs the same Clio user to be connected under Integrations in Quorva.",
  "integration.only_us": "Only Clio's region US can be connected.",
  "integration.refuses": "{name} says: “{words}”",
  "integration.set_up_at_service": "{name} must be set up once before you can connect it.\n1. Register an OAuth client at {maker} with the redirect address {address}\n2. Put its id and secret into settings.json in the folder of Quorva's service, or ask whoever runs it:\n{example}",
  "integration.set_up_here": "{name} must be set up once before you can connect it.\n1. Register an OAuth client at {maker} with the redirect address {address}\n2. Put its id and secret into {file}:\n{example}",
  "integration.settings_unreadable": "{name} must be set up once before you can connect it. But {file} cannot be read, because it is not valid JSON. Correct it first.",
  "integration.silent": "{name} did not answer ({cause}).",
  "integration.spent_link": "This link was used before, or is more than ten minutes old.",
  "integration.unreadable": "what came cannot be read",
  "integration.wish_name_length": "A name has 1 to {most} characters.",
  "item.file_is_link": "it is a link to another file, not the file itself.",
  "item.file_on_the_way": "a file named \"{name}\" is in the way of the folder \"{folder}\".",
  "item.gone": "it is no longer there.",
  // Fixed: "the automation \"{name}\" watches a folder inside it. Change the automation first."
  "item.holds_automated": "the rule “{name}” watches a folder inside it. Change the rule first.",
  // Fixed: "Quorva watches a folder inside it (\"{name}\") as a Space. Move it from Folders instead."
  "item.holds_space": "Quorva watches a folder inside it (“{name}”). Move it from Folders instead.",
  "item.in_package": "it is inside a package or library that an app keeps as a single item (such as a Photos library).",
  // Fixed: "the automation \"{name}\" watches this folder. Change the automation first."
  "item.is_automated": "the rule “{name}” watches this folder. Change the rule first.",
  "item.is_link": "it is a link, not the item itself.",
  "item.is_no_file": "it is not a file.",
  // Fixed: "Quorva watches this folder as a Space. Move it from Folders instead."
  "item.is_space": "Quorva watches this folder. Move it from Folders instead.",
  "item.link_on_the_way": "a link named \"{name}\" is in the way of the folder \"{folder}\".",
  "item.listed_twice_to_move": "\"{name}\" is listed more than once; only its first target folder was used.",
  "item.listed_twice_to_rename": "\"{name}\" is listed more than once; only its first new name was used.",
  "item.move_failed": "\"{name}\" could not be moved: {cause}",
  "item.name_empty": "the new name is empty.",
  "item.name_hides": "\"{name}\" starts with a dot, which would hide the file.",
  "item.name_is_path": "\"{name}\" is not a plain file name.",
  "item.name_just_taken": "that name was taken in the meantime",
  "item.name_taken": "\"{name}\" already exists in that folder.",
  "item.name_unreadable": "its name cannot be read as text.",
  "item.name_unusable": "\"{name}\" is not a usable file name.",
  "item.no_target": "no folder to move it to was given.",
  "item.not_moved": "\"{name}\" was not moved: {cause}",
  "item.not_renamed": "\"{name}\" was not renamed: {cause}",
  "item.outside": "it is not inside {folder}.",
  "item.rename_failed": "\"{name}\" could not be renamed to \"{wish}\": {cause}",
  "item.set_aside": "it belongs to what Quorva has set aside.",
  // Fixed: "Stopped. {count} item stayed in its new folder; Undo in History puts it back."
  "item.stopped_moves_kept.one": "Stopped. {count} item stayed in its new folder. Undo in Activity puts it back.",
  // Fixed: "Stopped. {count} items stayed in their new folders; Undo in History puts them back."
  "item.stopped_moves_kept.other": "Stopped. {count} items stayed in their new folders. Undo in Activity puts them back.",
  // Fixed: "Stopped. {count} file kept its new name; Undo in History gives it its old name back."
  "item.stopped_renames_kept.one": "Stopped. {count} file kept its new name. Undo in Activity gives it its old name back.",
  // Fixed: "Stopped. {count} files kept their new names; Undo in History gives them their old names back."
  "item.stopped_renames_kept.other": "Stopped. {count} files kept their new names. Undo in Activity gives them their old names back.",
  // Fixed: "\"{name}\" could not be renamed to \"{wish}\" ({cause}) and is now called \"{now}\". Undo in History gives it its old name back."
  "item.stuck_between_names": "“{name}” could not be renamed to “{wish}” ({cause}) and is now called “{now}”. Undo in Activity gives it its old name back.",
  "item.target_has_name": "\"{folder}\" already has an item named \"{name}\".",
  "item.target_hides": "\"{folder}\" starts with a dot, which would hide what goes in it.",
  "item.target_in_itself": "the folder \"{folder}\" is inside the folder being moved.",
  "item.target_in_package": "the folder \"{folder}\" is inside a package or library that an app keeps as a single item.",
  "item.target_outside": "\"{folder}\" is not a folder inside the one being organized.",
  "item.target_set_aside": "the folder \"{folder}\" is only for what Quorva itself sets aside.",
  "item.target_unusable": "\"{folder}\" is not a usable folder name.",
  "llm.busy.one": "The model was asked too often. Please try again in {count} minute.",
  "llm.busy.other": "The model was asked too often. Please try again in {count} minutes.",
  "llm.choice_locked": "Your team manages which AI provider is used. Contact your team owner to change this.",
  "llm.choice_not_saved": "Your choice could not be saved: {cause}",
  "llm.choice_unreadable": "Quorva can’t read any more which AI model you have chosen, so none is asked. Choose it again in Settings.",
  "llm.conversation_too_long": "This conversation is too long. The model can take less at once.",
  // Fixed: "Response truncated: {words}"
  "llm.cut_short": "The model's answer was cut short.",
  "llm.failed": "The language model failed to answer ({status}).",
  "llm.lm_studio_not_running": "LM Studio is not running. Start its local server from the Developer tab.",
  "llm.no_credit": "Your credit is used up: {words}",
  "llm.no_key": "Please enter an API key for {provider} first.",
  // Fixed: "No language model answers on this computer. Choose a provider in Settings."
  "llm.no_model": "No language model answers. Choose a provider in Settings.",
  "llm.no_server": "{server} doesn’t answer. Is it running?",
  "llm.no_such_model": "{provider} has no model named {model}. Choose another one in Settings.",
  "llm.no_tools": "This model cannot use tools. The full assistant needs one that can.",
  "llm.ollama_not_running": "Ollama is not running. Install it from https://ollama.com/download",
  "llm.out_of_reach": "The model can’t be reached: {words}",
  // Fixed: "Request failed: {words}"
  "llm.refuses": "The provider says: “{words}”",
  "llm.sign_in": "Please sign in, so that {provider} can answer.",
  // Fixed: "No answer in time: {words}"
  "llm.timed_out": "The model took too long to answer.",
  "llm.too_much": "That is more than the model can take at once.",
  "llm.unavailable": "The model can’t be asked: {words}",
  // Fixed: "Invalid response: {words}"
  "llm.unreadable": "The model's answer can't be read.",
  "llm.wrong_key": "{provider} doesn’t accept this API key.",
  // Fixed: "by {name}"
  "match.author": "By {name}",
  // Fixed: "authored in range"
  "match.authored": "Written in that period",
  // Fixed: "{name}"
  "match.camera": "Taken with {name}",
  // Fixed: "created in range"
  "match.created": "Created in that period",
  // Fixed: "file dates to this range"
  "match.dated": "Dates from that period",
  // Fixed: "dated in range (from the filename)"
  "match.dated_by_name": "Has a date from that period in its name",
  // Fixed: "{width}x{height}"
  "match.dimensions": "{width} × {height} pixels",
  // Fixed: "document date in range"
  "match.document_date": "Mentions a date in that period",
  // Fixed: "from {name}"
  "match.host": "Downloaded from {name}",
  // Fixed: "mentions the named entity"
  "match.mentions": "Mentions {name}",
  // Fixed: "modified in range"
  "match.modified": "Changed in that period",
  "match.pages.one": "{count} page",
  "match.pages.other": "{count} pages",
  // Fixed: "has location"
  "match.place": "Has location data",
  // Fixed: "scanned"
  "match.scanned": "Scanned",
  // Fixed: "contains sensitive data"
  "match.sensitive": "Contains sensitive data",
  // Fixed: "taken in range"
  "match.taken": "Taken in that period",
  "match.type": "{type} file",
  "match.words.one": "{count} word",
  "match.words.other": "{count} words",
  // Fixed: "Permission denied moving {file}: {cause}"
  "merge.denied": "Quorva isn’t allowed to move {file}: {cause}",
  // Fixed: "Failed to merge {file}: {cause}"
  "merge.failed": "{file} could not be moved: {cause}",
  // Fixed: "Not a directory: {folder}"
  "merge.in_no_folder": "{folder} is not a folder.",
  // Fixed: "Could not finalize folder merge recovery: {details}"
  "merge.left_open": "Activity could not finish its record of the merge.",
  // Fixed: "Folder merge backup failed: {cause}"
  "merge.no_backup": "The folders could not be backed up, so they were not merged: {cause}",
  // Fixed: "Failed to create target folder {folder}: {cause}"
  "merge.no_folder": "The folder {folder} could not be created: {cause}",
  // Fixed: "Cannot continue folder merges: {cause}"
  "merge.not_continued": "Merging the folders could not go on: {cause}",
  // Fixed: "Cannot record folder merges: {cause}"
  "merge.not_recorded": "Merged folders could not be recorded in Activity: {cause}",
  "merge.unreadable": "Cannot read {folder}: {cause}",
  "net.address_not_found": "the address was not found; is this computer online?",
  "net.answer_too_long": "the answer is too long",
  "net.answered_too_late": "timed out after {seconds} s",
  "net.connection_lost": "the connection was lost",
  "net.no_answer_came": "The server closed the connection without an answer",
  "net.nothing_answers": "nothing answers there",
  "notice.filed_this_week.one": "Quorva filed {count} file automatically this week.",
  "notice.filed_this_week.other": "Quorva filed {count} files automatically this week.",
  "notice.first_filed": "Quorva just filed {file} into {folder}. It will keep doing this as new files arrive.",
  "notice.kept_organized": "Your folder is being kept organized",
  "notice.this_week": "This week in Quorva",
  "pack.category_long": "Use at most {most} characters for the category.",
  "pack.description_long": "Use at most {most} characters for the description.",
  "pack.description_short": "Use at least {least} characters for the description.",
  "pack.needs_category": "Enter a category.",
  "pack.needs_rule": "Choose at least one saved rule.",
  "pack.no_creator": "There is no such creator.",
  "pack.no_room": "With this pack, your rules would be larger than 4 MB together. Delete some first. Nothing was imported.",
  "pack.none": "There is no such rule pack.",
  "pack.rule_large": "The rule \"{rule}\" cannot be shared: it is larger than {most} KB.",
  "pack.rule_linked": "The rule \"{rule}\" cannot be shared: it is linked to a fallback rule.",
  "pack.rule_name_long": "The rule \"{rule}\" cannot be shared: its name has more than {most} characters.",
  "pack.rule_nested": "The rule \"{rule}\" cannot be shared: it has nested condition groups.",
  "pack.rule_not_in_account": "One of the chosen rules is not in your account.",
  "pack.rule_unreadable": "The rule \"{rule}\" cannot be shared: it cannot be read.",
  "pack.tag_long": "Use at most {most} characters for a tag.",
  "pack.title_long": "Use at most {most} characters for the listing title.",
  "pack.title_short": "Use at least {least} characters for the listing title.",
  "pack.too_many": "An account can share at most {most} packs.",
  "pack.too_many_tags": "Use no more than {most} tags.",
  "pattern.bracket_not_closed": "a “[” is never closed",
  "pattern.ends_with_backslash": "nothing follows its last “\\”",
  "pattern.nothing_to_repeat": "“*”, “+” or “?” stands where there is nothing to repeat",
  "pattern.parenthesis_not_closed": "a “(” is never closed",
  "pattern.parenthesis_not_opened": "a “)” has no “(”",
  "pattern.range_backwards": "a range such as “a-z” runs backwards",
  "pattern.unreadable": "Quorva can’t read it",
  "program.cannot_restart": "Quorva cannot start again: {cause}",
  "program.closing": "Quorva is closing.",
  "program.comment": "Puts your files in order",
  "program.data_folder_unusable": "Quorva cannot use its data folder {folder}: {cause}",
  // Fixed: "{details}"
  "program.error": "Something went wrong inside Quorva. Details: {details}",
  "program.no_database": "Quorva cannot read its database: it is damaged, or was encrypted on another computer. None of your files was touched. You can start with a new database. Activity, rules, settings and search then begin anew, and earlier moves can no longer be undone. The old database is kept under another name.",
  "program.open_but_silent": "Quorva is already running, but it does not answer.",
  "program.open_elsewhere": "Quorva is already open in another session of yours. Use it there, or quit it there first.",
  "protected.app_data": "your personal app-data folder",
  "protected.disk": "the filesystem root",
  "protected.holder": "a system folder",
  "protected.home": "your home folder",
  "protected.in_package": "a package or library that an app keeps as a single item (such as a Photos library), or inside one",
  "protected.package": "a package or library folder",
  "protected.system": "a protected system folder",
  "protected.system_on_volume": "a system folder on a mounted volume",
  "quit.anyway": "Quit anyway",
  "quit.files_move": "Quorva is still moving files",
  "quit.keep_working": "Keep working",
  "quit.means": "If you quit now, some files will have moved and others not. Nothing will be lost, and Activity shows what has moved.",
  "quit.quit": "Quit",
  "reading.failed": "{file}: {cause}",
  "reading.later": "The language model was interrupted. The file is read again the next time.",
  "reading.off": "“Analyze file contents” is off in Settings.",
  "reading.too_slow": "It took longer than {seconds} seconds.",
  // Fixed: "File does not exist at the current path"
  "revert.file_gone": "The file is no longer there.",
  "revert.folder_lies_elsewhere": "Its old folder has been moved, so it goes to {place}.",
  // Fixed: "Failed to create directory {folder}: {cause}"
  "revert.folder_not_made": "The folder {folder} could not be created: {cause}",
  // Fixed: "History doesn't know that {file} has ever been in {place}, so it stays where it is."
  "revert.has_not_lain_there": "Activity doesn’t show that {file} has ever been in {place}, so it stays where it is.",
  "revert.lies_there_already": "It lies there already.",
  // Fixed: "Directory {folder} will be created"
  "revert.makes_folder": "The folder {folder} will be created.",
  "revert.other_contents": "This is not the file Quorva last put here: its contents have changed since, so it may have been edited or replaced. Quorva will not move it. Move it by hand if it is the file you want.",
  "revert.other_size": "This is not the file Quorva last put here: it was {before} bytes then and is {now} bytes now, so it may have been edited or replaced. Quorva will not move it. Move it by hand if it is the file you want.",
  // Fixed: "claims to match duplicates but its conditions match EVERY file, so it would move the user's entire folder. Rules cannot detect duplicates by content; either match copy-suffixed names only (file.stem regex \" \\(\\d+\\)$|( copy( \\d+)?)$\") and say so in the summary, or respond with {\"success\": false} explaining that rules cannot detect duplicates and pointing the user to the \"Set aside duplicates\" option in the Sort options, which finds exact copies and moves the extras into a _Duplicates folder without deleting anything."
  "rule_draft.claims_duplicates": "It is meant for duplicates, but applies to every file, since rules can’t recognize duplicates. To set duplicates aside, turn that on when you sort.",
  // Fixed: "its ALL conditions need {field} to match both \"{one}\" and \"{other}\", which no file can, so the rule matches nothing. When either value will do, put those conditions in a nested ANY group under \"children\"."
  "rule_draft.contradiction": "It matches no file: {field} would have to be both “{one}” and “{other}”.",
  "rule_draft.declined": "{words}",
  "rule_draft.for_every_file": "This would apply to every file in the folder. Say which files it is for, or that it is for all of them.",
  // Fixed: "Action {n} (Rename) pattern '{pattern}' would give several files the same name. If the part that tells the files apart (a date, number or name) is already in their current names, take it from there with find/replace and capture groups, keeping the rest of the new name exactly as the user wrote it; otherwise include {file.stem}."
  "rule_draft.gives_one_name": "Action {n} (Rename) would give several files the same name.",
  // Fixed: "Action {n} (Rename) turns \"{from}\" into \"{to}\", but the example says \"{expected}\".{hint}"
  "rule_draft.gives_other_name": "Action {n} (Rename) turns “{from}” into “{to}”, and not into “{expected}”.",
  // Fixed: "Action {n} (Rename) does not change any file name: its pattern gives every file the name it already has.{hint}"
  "rule_draft.keeps_all_names": "Action {n} (Rename) gives every file the name that it already has.",
  // Fixed: "Action {n} (Rename) does not change any file name: it leaves \"{from}\" unchanged.{hint}"
  "rule_draft.keeps_name": "Action {n} (Rename) leaves “{from}” as it is.",
  // Fixed: "LLM request failed: {cause}"
  "rule_draft.model_failed": "The model gave no answer: {cause}",
  // Fixed: "has no actions; add a MOVE, RENAME or TAG."
  "rule_draft.no_actions": "It has no actions.",
  // Fixed: "That request did not turn into an automation. Say what should happen to which files, e.g. \"move PDFs older than 30 days to an Archive folder\"."
  "rule_draft.no_rule": "That request did not turn into a rule. Say what should happen to which files, for example “move PDFs older than 30 days to an Archive folder”.",
  // Fixed: "That request did not turn into an automation. {words} Say what should happen to which files, e.g. \"move PDFs older than 30 days to an Archive folder\"."
  "rule_draft.no_rule_because": "That request did not turn into a rule. {words} Say what should happen to which files, for example “move PDFs older than 30 days to an Archive folder”.",
  "rule_draft.problem": "\"{rule}\": {cause}",
  // Fixed: "That rename would leave every file name exactly as it is, so no automation was created. Try describing the change with an example name, like: rename \"2020_11 Acme.csv\" to \"Acme_2020_11.csv\"."
  "rule_draft.renames_nothing": "That rename would leave every file name exactly as it is, so no rule was created. Describe the change with an example, such as: rename “2020_11 Acme.csv” to “Acme_2020_11.csv”.",
  // Fixed: "the rule has \"{part}\", which is no part of it: say the same with conditions and params"
  "rule_draft.says_more": "The model’s rule also says “{part}”, which Quorva can’t follow, so it wasn’t used. Describe in other words which files are meant.",
  // Fixed: "Generated rule would move each matching file to {destinations} different destinations. A rule applies every action to every matched file, so this needs one rule per destination. Try describing one group at a time."
  "rule_draft.several_destinations": "This would move each matching file to {destinations} different folders. Each folder needs a rule of its own, so describe one group of files at a time.",
  // Fixed: "its conditions match EVERY file (a rule with no conditions matches everything), so it would move every file in the folder. Add a condition that picks out the files the user asked for, unless they explicitly asked to act on ALL files; then keep it and say so in the summary."
  "rule_draft.takes_every_file": "Its conditions match every file in the folder.",
  // Fixed: "its conditions match nearly every file (a one-character \"contains\" is true of almost any name or document), so it would move almost the whole folder. Add a condition that picks out the files the user asked for. If they asked to act on ALL files, use no conditions and say so in the summary; if you cannot tell which files they meant, respond with {\"success\": false} and ask."
  "rule_draft.takes_nearly_every_file": "Its conditions match nearly every file.",
  // Fixed: "Action {n} (Rename) takes a date from the file's timestamps, but the example \"{from}\" -> \"{expected}\" takes it from the current name. A file's dates are when it was saved, not the date in its name: use find/replace with capture groups to move the part of the name into place."
  "rule_draft.takes_wrong_date": "Action {n} (Rename) takes the date on which a file was saved, and not the one in a name such as “{from}”.",
  // Fixed: "Failed to parse AI rule result: {details}"
  "rule_draft.unreadable": "The model's answer can't be read.",
  // Fixed: "This automation is already running. Wait for that run to finish before starting it again. Nothing was changed."
  "rules.already_running": "This rule is already running. Wait for that run to finish before you start it again. Nothing was changed.",
  // Fixed: "find text '{find}' is not a valid pattern ({cause})"
  "rules.bad_find_text": "The text to find, “{find}”, is not a valid pattern ({cause}).",
  "rules.bad_pattern": "The pattern '{pattern}' is not valid ({cause}).",
  // Fixed: "This automation would change {changed} of the {total} files here. Nothing was changed."
  "rules.changes_many": "This rule would change {changed} of the {total} files here. Nothing was changed.",
  // Fixed: "Comparator '{comparator}' is not supported on {field}."
  "rules.comparator_misfits": "“{comparator}” doesn’t work with {field}.",
  "rules.condition_fails": "{condition} ({field}) cannot work: {cause}",
  "rules.condition_group": "Group {n}",
  "rules.condition_place": "Condition {n}",
  // Fixed: "{cause} Nothing was changed."
  "rules.conditions_fail": "{cause} This rule changed nothing.",
  // Fixed: "This automation's conditions match every file in the folder it runs on."
  "rules.conditions_take_all": "The conditions of this rule match every file in the folder it runs on.",
  // Fixed: "Record deletion failed: {cause}"
  "rules.deletion_not_kept": "The rule may come back from your other computers, because its deletion could not be recorded: {cause}",
  // Fixed: "MOVE destination is empty"
  "rules.destination_empty": "The move has no destination folder.",
  // Fixed: "MOVE destination '{folder}' would create a directory at filesystem root — this is almost certainly wrong"
  "rules.destination_in_root": "There is no folder {folder}, and rules create none at the top of the disk.",
  // Fixed: "MOVE destination is filesystem root — refusing to move files to /"
  "rules.destination_is_disk": "Files can’t be moved to the top of the disk (/). Choose a folder.",
  // Fixed: "MOVE destination '{folder}' names a drive, which this computer does not have"
  "rules.destination_on_drive": "The destination folder “{folder}” begins with the letter of a drive. This computer has no such drives.",
  // Fixed: "MOVE destination contains unresolved template variables: '{folder}'"
  "rules.destination_unfilled": "The destination folder “{folder}” has a variable that could not be filled in.",
  // Fixed: "Action {n} (Rename) has nothing from the original file name in it. If several files resolve to the same name the run stops rather than numbering them; add {file.stem} to keep part of each file's own name."
  "rules.drops_name": "Action {n} (Rename) keeps nothing of the old name. If several files get the same name, the run stops. Add {file.stem} to keep part of each name.",
  "rules.file_closed": "It can't be read, so it stays where it is.",
  // Fixed: "File does not exist: {file}"
  "rules.file_gone": "It is no longer there.",
  "rules.file_in_the_way": "There is already a file called {name}.",
  // Fixed: "Could not read {file}: {reason}"
  "rules.file_not_read": "{name}: {reason}",
  // Fixed: "Action {n} (Rename) {cause}"
  "rules.find_replace_fails": "Action {n} (Rename): {cause}",
  // Fixed: "Another automation is already running in this folder. Wait for it to finish, then run this one. Nothing was changed."
  "rules.folder_busy": "Another rule is already running in this folder. Wait for it to finish, then run this one. Nothing was changed.",
  "rules.folder_not_made": "The folder {name} could not be made: {cause}",
  // Fixed: "Rule not found: {rule}"
  "rules.gone": "This rule no longer exists.",
  "rules.grouped_place": "Group {group}, condition {n}",
  // Fixed: "This automation has no actions, so matching files are left where they are."
  "rules.has_no_actions": "This rule has no actions, so matching files are left where they are.",
  // Fixed: "This automation has no conditions, so it applies to every file in the folder it runs on."
  "rules.has_no_conditions": "This rule has no conditions, so it applies to every file in the folder it runs on.",
  // Fixed: "{folder} is a hidden folder for programs. Automations put no files there. Choose another folder."
  "rules.hidden_destination": "{folder} is a hidden folder for programs. Rules put no files there. Choose another folder.",
  // Fixed: "INVALID action {action} on {file}: {reason}"
  "rules.invalid_action": "{name}: {reason}",
  "rules.is_one_text": "“{value}” is looked for as one text, with its commas. If you mean several, add a condition for each, and choose whether any or all of them must match.",
  "rules.lacks_value": "{condition} ({field}) has no value.",
  "rules.more_tags": "{tags}, {tag}",
  "rules.move": "Move",
  "rules.name_is_no_text": "Its name is not valid text, so it stays where it is. Rename it first.",
  // Fixed: "This rule would rename {files} files in the same folder to '{name}'. They cannot all have that name, so they would end up numbered and their original names lost. Add something that differs per file, like {file.name} or {file.created.year}. Nothing was changed."
  "rules.names_collide": "This rule would rename {files} files in the same folder to '{name}'. They cannot all have that name, so they would end up numbered and their original names lost. Add something that differs per file, like {file.name} or {file.created.year}. This rule changes nothing.",
  "rules.needs_destination": "Action {n} (Move) needs a destination folder.",
  // Fixed: "Action {n} (Rename) needs a rename pattern or text to find in the name."
  "rules.needs_pattern": "Action {n} (Rename) needs a rename pattern or text to find.",
  // Fixed: "RENAME new_name is empty"
  "rules.new_name_empty": "Nothing would be left of the name.",
  // Fixed: "RENAME new_name contains path separators: '{name}'"
  "rules.new_name_has_folder": "The new name “{name}” contains / or \\.",
  // Fixed: "RENAME new_name contains unresolved template variables: '{name}'"
  "rules.new_name_unfilled": "The new name “{name}” has a variable that could not be filled in.",
  "rules.no_age": "'{value}' is not an age such as 30 days, 2 weeks or 6 months.",
  "rules.no_date": "'{value}' is not a date such as 2024-06-09, 2024-06 or 2024.",
  "rules.no_dates": "'{value}' is not a pair of dates.",
  "rules.no_day": "'{value}' is not a day from 1 to 31.",
  // Fixed: "MOVE action missing destination param"
  "rules.no_destination": "The move has no destination folder.",
  // Fixed: "No '{kind}' entity found for file and no fallback specified"
  "rules.no_entity": "Quorva found no “{kind}” in this file, and the rule names nothing to use instead.",
  // Fixed: "Not a regular file: {file}"
  "rules.no_file": "It is not an ordinary file.",
  "rules.no_file_name": "'{value}' is not in any name, since names have no /.",
  // Fixed: "Could not determine home directory"
  "rules.no_home_folder": "Your home folder can’t be found.",
  "rules.no_month": "'{value}' is not a month from 1 to 12.",
  "rules.no_name_changes": "This rename would not change any file names: each of the {files} matched files would keep the name it has. Check the rename pattern and the text to find.",
  "rules.no_name_has_text": "This rename would not change any file names: none of the {files} matched files contain the text it looks for.",
  "rules.no_number": "'{value}' is not a number.",
  "rules.no_numbers": "'{value}' is not a pair of numbers.",
  "rules.no_orientation": "'{value}' is not one of vertical, horizontal and square.",
  // Fixed: "RENAME action missing new_name/pattern param"
  "rules.no_pattern": "The rename has neither a pattern nor a text to find.",
  "rules.no_size": "'{value}' is not a size such as 500 KB or 10 MB.",
  "rules.no_sizes": "'{value}' is not a pair of sizes such as 1.2 MB, 3.4 MB.",
  // Fixed: "'{variable}' could not be resolved: this computer has no {folder} folder"
  "rules.no_special_folder": "{variable} stands for a folder that this computer doesn’t have.",
  // Fixed: "replace text uses ${group} but the find text has {count} group in parentheses"
  "rules.no_such_group.one": "“Replace with” uses ${group}, but the text to find has only {count} part in parentheses.",
  // Fixed: "replace text uses ${group} but the find text has {count} groups in parentheses"
  "rules.no_such_group.other": "“Replace with” uses ${group}, but the number of parts in parentheses in the text to find is {count}.",
  "rules.no_tags": "(no tags)",
  "rules.no_type": "'{value}' is not a type such as image or image/jpeg.",
  "rules.no_value": "The condition on {field} has no value.",
  "rules.no_year": "'{value}' is not a year such as 2024.",
  // Fixed: "Failed to insert rule: {cause}"
  "rules.not_added": "Quorva can’t write to its database: {cause}",
  // Fixed: "Update failed: {cause}"
  "rules.not_changed": "Quorva can’t write to its database: {cause}",
  // Fixed: "Delete failed: {cause}"
  "rules.not_deleted": "Quorva can’t write to its database: {cause}",
  // Fixed: "Map: {cause}"
  "rules.not_listed": "Quorva can’t read its database: {cause}",
  "rules.not_moved": "{name} could not be moved: {cause}",
  // Fixed: "Rule not found: {rule}: {cause}"
  "rules.not_read": "Quorva can’t read its database: {cause}",
  "rules.not_renamed": "{name} could not be renamed: {cause}",
  // Fixed: "{cause}"
  "rules.of_rule": "{rule}: {cause}",
  // Fixed: "{files} of {total} files are outside this automation's file pattern ({pattern}) and were not considered."
  "rules.out_of_pattern": "{files} of {total} files don’t fit this rule’s file pattern ({pattern}) and were left out.",
  "rules.pattern_has_folder": "Action {n} (Rename) cannot contain / or \\. To put files in a folder, add a Move action.",
  // Fixed: "This automation is turned off. The preview shows what it would do once it is turned on; it will not run until then."
  "rules.preview_of_turned_off": "This rule is turned off. The preview shows what it would do; it won’t run until you turn it on.",
  // Fixed: "Refusing to preview this automation in {folder} — it is {reason}."
  "rules.preview_refused": "Rules change no files in {folder}: it is {reason}.",
  // Fixed: "MOVE destination '{folder}' is {reason} — refusing to move files there."
  "rules.protected_destination": "Rules put no files into {folder}: it is {reason}.",
  "rules.refused": "{problems}",
  "rules.rename": "Rename",
  "rules.rename_pattern": "Rename pattern",
  // Fixed: "replace text cannot contain / or \\. To put files in a folder, add a Move action."
  "rules.replace_has_folder": "“Replace with” can’t contain / or \\. To put files in a folder, add a Move action.",
  "rules.replaced_names_collide": "What this rule replaces is all that tells {files} files in the same folder apart: each would be called '{name}', with a number. Let it replace less of their names. This rule changes nothing.",
  // Fixed: "Refusing to run this automation in {folder} — it is {reason}."
  "rules.run_refused": "Rules change no files in {folder}: it is {reason}.",
  "rules.several_problems": "{first} {others}",
  "rules.skipped": "Skipped: {reason}",
  "rules.skipped_nothing_found": "Skipped: the text to find is not in this name",
  // Fixed: "Skipped: this automation already processed this file"
  "rules.skipped_own_output": "Skipped: this rule has already dealt with this file",
  "rules.skipped_same_folder": "Skipped: the file is already in this folder",
  "rules.skipped_same_name": "Skipped: the new name is the same as the current one",
  "rules.skipped_same_tags": "Skipped: the tags of this file stay as they are",
  "rules.skipped_with_all": "Skipped: several files would get the same name",
  // Fixed: "The pattern '{pattern}' takes too long. Make it simpler. Nothing was changed."
  "rules.slow_pattern": "The pattern '{pattern}' takes too long. Make it simpler. This rule changed nothing.",
  "rules.some_names_lack_text": "{files} of {total} files do not contain the text this rename looks for and keep their names.",
  // Fixed: "{part} uses '{found}'. Quorva templates use curly braces, so write it as '{meant}' — square brackets are treated as literal text, which would give every matching file the same name."
  "rules.square_brackets": "{part} uses “{found}”. Write “{meant}”, with curly braces: what stands in square brackets is taken as plain text.",
  "rules.still_reading": "Quorva is still reading this folder. Until it has finished, people, companies and topics are missing for {files} of {total} files.",
  "rules.stopped_midway": "This run was stopped. Files that it had not reached are as they were.",
  "rules.tag": "Tag",
  "rules.tag_fails": "Action {n} (Tag): {cause}",
  // Fixed: "Action {n} (Tag) uses a {variable} in a tag name. Tags are written as typed; variables only work in a Move destination or a Rename pattern."
  "rules.tag_has_variable": "Action {n} (Tag) has a variable in braces. Tags are written as typed; variables work only in a destination folder or a new name.",
  // Fixed: "TAG action 'tags' is empty"
  "rules.tags_empty": "No tag is named.",
  // Fixed: "TAG action missing 'tags' param"
  "rules.tags_missing": "No tag is named.",
  // Fixed: "TAG 'tags' must be an array or comma-separated string"
  "rules.tags_unreadable": "The tags can’t be read.",
  // Fixed: "This automation has no conditions, so it applies to every file in the folder."
  "rules.takes_every_file": "This rule has no conditions, so it applies to every file in the folder.",
  // Fixed: "'{rule}' is turned off. Turn it on in Automations to run it."
  "rules.turned_off": "“{rule}” is turned off. Turn it on under Rules to run it.",
  // Fixed: "Template resolution failed for {action} action on {file}: {reason}"
  "rules.unfilled_action": "{name}: {reason}",
  "rules.unfinished_stay": "Quorva leaves unfinished downloads alone (.part, .crdownload, .tmp), so this rule won’t find them.",
  // Fixed: "Action {n} has type '{type}', which automations cannot run. Use Move, Rename or Tag."
  "rules.unknown_action": "Action {n} has type {type}, which rules can’t run.",
  // Fixed: "{condition} uses '{comparator}', which is not a comparator automations understand."
  "rules.unknown_comparator": "{condition} uses the comparison “{comparator}”, which rules don’t have.",
  // Fixed: "{variables} is not a kind Quorva extracts, so it will have no value unless the Space's entity hints name it. Known kinds: {known}."
  "rules.unknown_entity_kinds.one": "Quorva does not look for {variables} in files, so it will have no value unless the settings of the folder name it. What it looks for: {known}.",
  // Fixed: "{variables} are not kinds Quorva extracts, so they will have no value unless the Space's entity hints name them. Known kinds: {known}."
  "rules.unknown_entity_kinds.other": "Quorva does not look for {variables} in files, so they will have no value unless the settings of the folder name them. What it looks for: {known}.",
  // Fixed: "{condition} uses '{field}', which is not a field automations can read."
  "rules.unknown_field": "{condition} uses “{field}”, which rules can’t read.",
  // Fixed: "'{variable}' is not a variable Quorva knows. Supported: {supported}"
  "rules.unknown_variable": "Quorva doesn’t know the variable {variable}. It knows {file.name}, {file.extension} and {file.created.year}, for example.",
  // Fixed: "Action {n} ({kind}) uses {variables}, which is not a variable Quorva knows. Supported: {supported}"
  "rules.unknown_variables": "Action {n} ({kind}) uses variables that Quorva doesn’t know: {variables}. It knows {file.name}, {file.extension} and {file.created.year}, for example.",
  "rules.unreadable_condition": "This version of Quorva can't read the condition '{field} {comparator}'.",
  // Fixed: "'{type}' is not an action Quorva can run (it runs Move, Rename and Tag). Edit the automation and replace this action."
  "rules.unrunnable_action": "Quorva can’t run the action “{type}”. Edit the rule, and replace it with Move, Rename or Tag.",
  "rules.uses_entities": "This rule uses entity variables ({entity.*}). They only have values for files Quorva has read: turn on Settings > General > Analyze file contents, then add the folder under Folders, or Re-index it there.",
  "rules.variable_empty": "'{variable}' has no value for this file. Add a fallback like {example} to use a default when it is missing.",
  "rules.variables_empty": "None of {variables} has a value for this file. Add a final text fallback like {example} to use a default when they are all missing.",
  // Fixed: "{files} of {total} files have no Knowledge Graph data. Entity template variables ({entity.*}) will not resolve for these files. Index the files in a Space with KG enabled to use content-based sorting."
  "rules.without_entities": "Quorva has found no people, companies or topics in {files} of {total} files, so it can’t use them for names and folders.",
  "rules.without_text": "{files} of {total} files have no text that Quorva can read, so conditions on their content can’t match them. Scans and pictures are read while text recognition (OCR) is on.",
  // Fixed: "Add tag {tags} on {name}"
  "rules.would_add_tags.one": "Add the tag {tags} to {name}",
  // Fixed: "Add tags {tags} on {name}"
  "rules.would_add_tags.other": "Add the tags {tags} to {name}",
  // Fixed: "Replace tags with on {name}"
  "rules.would_drop_tags": "Remove all tags from {name}",
  "rules.would_move": "Move {name} to {folder}",
  // Fixed: "Remove tag {tags} on {name}"
  "rules.would_remove_tags.one": "Remove the tag {tags} from {name}",
  // Fixed: "Remove tags {tags} on {name}"
  "rules.would_remove_tags.other": "Remove the tags {tags} from {name}",
  "rules.would_rename": "Rename {name} to {new_name}",
  // Fixed: "Replace tags with {tags} on {name}"
  "rules.would_replace_tags": "Replace the tags of {name} with {tags}",
  "search.beyond_repair": "Search index could not be repaired. Re-index the affected folders or contact support.",
  // Fixed: "Local file index is unavailable: {cause}"
  "search.files_unavailable": "Local search index is unavailable: {cause}",
  "search.index_unavailable": "Local search index is unavailable: {cause}",
  "search.repair_failed": "Search index repair failed: {cause}",
  "service.account_deleted": "This account no longer exists. Create a new one to go on. Your files, rules and activity are still on this computer.",
  "service.already_member": "{email} is already a member of this team.",
  "service.email_not_whole": "Please enter a whole email address.",
  "service.email_taken": "This email address already has an account. Please sign in.",
  "service.email_unknown": "There is no account with this email address on this computer.",
  "service.fault": "Quorva's service could not do this. Please try again.",
  "service.feedback_stored": "Your feedback is stored on this computer. It was not sent to anyone.",
  "service.feedback_stored_shared": "Your feedback is stored at your service, where whoever runs it can read it.",
  "service.form_of_another_page": "This form belongs to another page.",
  "service.invite_accepted": "This invite was already accepted.",
  "service.invite_expired": "This invite has expired.",
  "service.invite_unknown": "This invite is invalid or has expired.",
  "service.name_too_long": "Please enter a shorter name.",
  "service.no_member": "Not a member of this team",
  "service.no_release": "There is no such release.",
  "service.no_room": "Your account and its teams keep 200 MB at this service, and it takes no more. Delete some of your rules, then try again.",
  "service.no_safe_address": "Others could read along at the service’s address, so nothing was sent there.",
  "service.not_in_team": "This person is not in the team.",
  "service.nothing_here": "There is nothing at this address.",
  "service.only_admins": "Only the owner and the admins of a team can do this.",
  "service.only_at_its_address": "This service answers only at its own address.",
  "service.only_its_person": "This service answers only the person whose Quorva it is.",
  "service.only_on_this_computer": "This service answers only on this computer.",
  "service.only_quorva": "This service answers only Quorva.",
  "service.owner_stays": "The owner of a team cannot be removed.",
  "service.password_too_long": "Password must be 128 characters or fewer.",
  "service.password_too_short": "Please choose a password of at least 8 characters.",
  "service.rules_too_large": "Your rules are larger than 4 MB together. Delete some, then sync again.",
  "service.says": "Quorva’s service says: “{words}”",
  "service.sign_in_first": "Please sign in first.",
  "service.sign_up_closed": "This service takes new accounts by invitation only. Please ask whoever runs it, or the owner of your team.",
  "service.signed_out": "You were signed out. Please sign in again.",
  "service.silent": "Quorva’s service doesn’t answer: {cause}",
  "service.syncs_as_another": "This computer sends its changes to the team as another member. Sign in as that one.",
  "service.team_name_length": "Please give the team a name of at most 100 characters.",
  "service.team_not_found": "Team not found",
  "service.terms_first": "Please agree to the Terms of Service and the Privacy Policy first.",
  "service.token_expired": "This token has expired.",
  "service.too_many_attempts": "Too many attempts. Please try again in a minute.",
  "service.too_many_wrong_passwords.one": "Too many wrong passwords. Please try again in a minute.",
  "service.too_many_wrong_passwords.other": "Too many wrong passwords. Please try again in {count} minutes.",
  "service.unknown_code": "This code is too old or has a mistake in it. Please look again at what Quorva shows.",
  "service.unknown_device": "This device is not known here.",
  "service.unknown_sign_in": "This sign-in is not known here.",
  "service.unreadable": "Quorva’s service gave an answer that can’t be read.",
  "service.wrong_password": "The email address or the password is wrong.",
  "service_choice.more_than_host": "The address in {file} must be one line with nothing but the host, such as https://quorva.example.org.",
  "service_choice.unreadable": "{file} cannot be read: {cause}",
  "service_choice.unsafe": "The address in {file} is not a safe one. It must begin with https://.",
  // Fixed: "set_aside_error:bad_folder_name"
  "set_aside.bad_folder_name": "“{name}” can’t be a folder’s name.",
  // Fixed: "set_aside_error:inside_duplicates"
  "set_aside.inside_duplicates": "{folder} already holds files that were set aside. Choose the folder above it.",
  // Fixed: "set_aside_error:not_found"
  "set_aside.not_found": "I can’t find {folder} anymore.",
  // Fixed: "set_aside_error:program_folder"
  "set_aside.program_folder": "{folder} is inside a folder that holds installed software, like a Steam library. Moving files there can break the programs, so I won’t set anything aside in it.",
  // Fixed: "set_aside_error:protected:{reason}"
  "set_aside.protected": "Quorva doesn’t move files in {folder}: it is {reason}.",
  // Fixed: "slow_down"
  "sign_in.asked_too_often": "Sign-in didn't finish. Please try again.",
  "sign_in.back_to_quorva": "You can close this page and go back to Quorva.",
  // Fixed: "cancelled"
  "sign_in.cancelled": "Sign-in didn't finish. Please try again.",
  // Fixed: "expired_token"
  "sign_in.code_expired": "Authorization expired. Please try again.",
  // Fixed: "authorization_pending"
  "sign_in.code_not_entered": "Sign-in didn't finish. Please try again.",
  // Fixed: "access_denied"
  "sign_in.denied": "Sign-in didn't finish. Please try again.",
  // Fixed: "token_exchange_failed"
  "sign_in.failed": "Sign-in didn't finish. Please try again.",
  // Fixed: "Unknown error during token polling"
  "sign_in.no_token": "Sign-in didn't finish. Please try again.",
  "sign_in.not_awaited": "Quorva does not wait for this sign-in.",
  // Fixed: "port_unavailable"
  "sign_in.port_taken": "Sign-in could not be started. Please try again.",
  // Fixed: "timeout"
  "sign_in.too_late": "Authorization expired. Please try again.",
  "sign_in.try_again": "You are not signed in. You can close this page and try again in Quorva.",
  // Fixed: "already filed"
  "sort.already_filed": "Already in the right place",
  "sort.analysis_off": "Turn on Analyze contents to classify this document by its contents. Left unchanged.",
  "sort.belongs_to": "Belongs to {file}",
  "sort.by_type": "By type",
  "sort.by_type_and_year": "By type and year",
  "sort.by_year": "By year",
  "sort.cloud_only": "This file is stored online. Make it available on this device, then read it before sorting. Left unchanged.",
  // Fixed: "{count} file was moved."
  "sort.complete.one": "{count} file moved to its new location",
  // Fixed: "{count} files were moved."
  "sort.complete.other": "{count} files moved to their new locations",
  "sort.file_changed": "\"{file}\": it was changed or replaced after the plan was made",
  "sort.file_gone": "\"{file}\": it is no longer there",
  "sort.file_in_place": "\"{file}\": it lies in the right place already",
  "sort.file_in_the_way": "\"{file}\": a file named \"{other}\" is in the way of the folder",
  "sort.file_not_backed_up": "\"{file}\": no backup could be made of it ({cause})",
  "sort.file_not_moved": "\"{file}\": {cause}",
  "sort.file_set_aside": "\"{file}\": what Quorva has set aside stays there, and no plan adds to it",
  "sort.file_unclear": "\"{file}\": the plan doesn't say clearly what shall become of it",
  "sort.leads_outside": "\"{folder}\" leads out of the sorted folder",
  "sort.lies_outside": "\"{folder}\" lies outside of the sorted folder. A rule can move it there.",
  "sort.model_stopped": "The language model stopped responding. The remaining files are planned without it.",
  "sort.name_is_no_text": "Its name is not valid text, so it stays where it is. Rename it to sort it.",
  // Fixed: "name doesn't tell"
  "sort.name_is_unclear": "Its name doesn't tell what it is",
  "sort.name_says_so": "The name says so",
  "sort.no_answer": "The model gave no answer for this file.",
  // Fixed: "Document content was not available for this sort. Left unchanged for review."
  "sort.no_content": "What is in this document was not read. Left unchanged for review.",
  // Fixed: "Did not clearly fit your folder list"
  "sort.no_folder_fits": "None of your folders clearly fits",
  // Fixed: "The plan names no folder for it inside the sorted one."
  "sort.no_folder_named": "The model’s answer doesn’t say clearly where this file belongs.",
  "sort.no_model_used": "No language model was used.",
  "sort.no_plan": "The model answers, but with no plan. Try again, or choose another model. It says: {words}",
  "sort.not_meant": "Your instructions are about other files.",
  // Fixed: "The file does not establish {customer} as its customer or partner. Left unchanged for review."
  "sort.other_customer": "Nothing in this file says that it belongs to {customer}. Left unchanged for review.",
  // Fixed: "Destination does not match the folder roots you requested. Left unchanged for review."
  "sort.other_roots": "This folder is none of those that you asked for. Left unchanged for review.",
  "sort.part_of_page": "A saved web page and its folder stay together",
  "sort.plan_unreadable": "The model answers, but in a form that Quorva can’t read. Try again, or choose another model.",
  "sort.service_out_of_reach": "Quorva Cloud could not be reached, so no language model was used.",
  "sort.stays_with": "\"{file}\": it stays with \"{other}\"",
  "sort.still_downloading": "Still downloading",
  "sort.stopped_earlier_not_whole": "Sort stopped. Some earlier changes could not be put back. Open Activity to finish Undo.",
  "sort.stopped_early": "Sort stopped before any files were moved",
  // Fixed: "Sort stopped. {restored} of {moved} moved files were put back; the rest remain in the sorted folders and can be restored from History."
  "sort.stopped_not_whole": "Sort stopped. {restored} of {moved} moved files were put back. The others are still in the sorted folders, and you can put them back from Activity.",
  "sort.stopped_put_back": "Sort stopped. All moved files were put back; the folder is unchanged.",
  "sort.stopped_put_back_earlier": "Sort stopped. All earlier changes were put back; the folder is unchanged.",
  "sort.type_and_year_say_so": "{type} file from {year}",
  "sort.type_is_unknown": "Unknown type",
  "sort.type_says_so": "{type} file",
  // Fixed: "The source document could not be matched unambiguously. Left unchanged for review."
  "sort.unmatched": "The plan doesn’t say for sure which file it means. Left unchanged for review.",
  "sort.unseen": "Quorva can't see who or what is in a photo or video, so this was left where it is.",
  // Fixed: "{count} file could not be moved: {cause}"
  "sort.with_failures.one": "{count} file couldn’t be moved. {cause}",
  // Fixed: "{count} files could not be moved. The first of them: {cause}"
  "sort.with_failures.other": "{count} files couldn’t be moved. {cause}",
  // Fixed: "Space not found: {space}"
  "spaces.gone": "This folder is no longer in your list.",
  "spaces.is_listed": "This folder is already in the list.",
  // Fixed: "Failed to write spaces file: {cause}"
  "spaces.list_not_saved": "Quorva could not save your list of folders: {cause}",
  "spaces.list_unread": "Quorva could not read your list of folders, so it was left as it is: {cause}",
  // Fixed: "Automatic sorting of Space '{space}' is not implemented. Open the Space and run its automations, or sort the folder from the Sort page."
  "spaces.not_sorted_by_itself": "Quorva doesn’t sort the folder “{space}” by itself. Run its rules, or sort it on the Sort page.",
  "spaces.other_folder": "None of the files that Quorva knows from {before} is in {folder}. Choose the folder that has them, or add this one as a new folder.",
  // Fixed: "Space '{space}' is paused"
  "spaces.paused": "The folder “{space}” is paused.",
  // Fixed: "Cannot create a Space on {folder} — it is {reason}. Choose a regular folder like Downloads, Documents, or a project folder."
  "spaces.refused": "Quorva does not watch {folder}: it is {reason}. Choose a folder such as Downloads or Documents.",
  "start.database_not_opened": "Quorva cannot open its database {file}: {cause}",
  "start.new_database": "Start with a new database",
  "start.no_screen": "Quorva needs a desktop to show its windows on.",
  // Fixed: "Skipping event {id}: {reason}"
  "sync.change_refused": "A change was left out: {reason}",
  // Fixed: "Push failed: the service refused 1 change, which stays here. Check the date and time of this computer."
  "sync.changes_refused.one": "The service refused {count} change, which stays here. Check the date and time of this computer.",
  // Fixed: "Push failed: the service refused {count} changes, which stay here. Check the date and time of this computer."
  "sync.changes_refused.other": "The service refused {count} changes, which stay here. Check the date and time of this computer.",
  // Fixed: "Failed to merge remote rule {id}: {cause}"
  "sync.rule_not_merged": "A rule from your account could not be taken over: {cause}",
  "system.disk_failure": "The disk could not be read or written. Check that it is connected.",
  "system.disk_full": "The disk is full",
  "system.failed": "{words}",
  "system.folder_not_empty": "The folder is not empty",
  "system.in_use": "Another program uses it",
  "system.moves_on_mac_only": "Moving to Applications is only available on macOS",
  "system.name_taken": "That name is taken",
  "system.name_too_long": "The name is too long",
  "system.no_disk_access_settings": "Failed to open settings: Linux has no settings page for access to the disk",
  "system.no_home_folder": "Could not determine home directory",
  "system.no_permission": "Quorva has no permission for that",
  "system.no_regular_file": "Not a regular file",
  "system.not_a_folder": "That is not a folder",
  "system.not_found": "There is no such file or folder",
  "system.program_failed": "{program} failed",
  "system.read_only": "Nothing can be written to this disk",
  "system.too_large": "The file is too large",
  "system.too_many_open": "Too many files are open. Try again in a moment.",
  // Fixed: "File no longer exists: {file}"
  "tag_library.file_gone": "File not found: {file}",
  // Fixed: "Folder does not exist: {folder}"
  "tag_library.folder_gone": "There is no folder {folder}.",
  // Fixed: "build_tag_corpus: not a directory: {folder}"
  "tag_library.no_folder": "{folder} is not a folder.",
  // Fixed: "Target is not a directory: {folder}"
  "tag_library.no_target": "{folder} is not a folder.",
  // Fixed: "No corpus found for {folder}. Build one first."
  "tag_library.none": "Quorva has not learned any tags from {folder} yet. Let it do that first.",
  "tag_library.not_tagged": "{file}: {cause}",
  "tags.comma": "A tag cannot hold a comma: {tag}",
  "tags.link": "A link cannot carry tags",
  "tags.no_name": "A tag needs a name",
  "tags.none_on_disk": "This disk cannot keep tags",
  "task.stopped": "Stopped",
  "template.gone": "Template not found",
  "template.not_saved": "Failed to write templates file: {cause}",
  "tray.quit": "Quit Quorva",
  "tray.show": "Show Quorva",
  // Fixed: "This session has already been undone."
  "undo.already_undone": "This was already undone.",
  // Fixed: "This was already undone on {when}. {count} file is back where it was."
  "undo.already_undone_on.one": "This was already undone on {when}.",
  // Fixed: "This was already undone on {when}. {count} files are back where they were."
  "undo.already_undone_on.other": "This was already undone on {when}.",
  "undo.another_running": "Another undo is still putting files back. Wait for it to finish, or stop it, then try again. Nothing was changed.",
  "undo.comes_back_later": "A later sort has removed the folder {folder}. It comes back when you undo that sort.",
  "undo.empty_folder_gone": "Quorva had made this folder. It was empty, and is no longer there.",
  "undo.files_moving": "{what} Wait for it to finish, then undo. Nothing was changed.",
  "undo.folder_gone": "Folder not found: {folder}",
  // Fixed: "Cannot create directory: {folder}"
  "undo.folder_not_made": "The folder {folder} could not be created: {cause}",
  "undo.folder_outside": "Not moved: {folder} (you have moved it to {place}, outside the sorted folder)",
  // Fixed: "This sort has already been fully reversed. All files were moved back to their original locations by a previous undo."
  "undo.fully_reversed": "This sort was already undone.",
  "undo.gets_old_name": "{name} gets its old name {file} back, because the new one belongs to another",
  "undo.goes_home_too": "{file} goes back to its own place: {place}",
  "undo.is_an_undo": "This entry is the undo itself, so there is nothing to undo about it. Undoing it would move the files back out to where the sort had put them. Open the sort it reversed instead.",
  "undo.keeps_new_name": "{file} keeps its new name: {name}",
  "undo.modified_since": "{file} was modified since sorting",
  // Fixed: "Failed to move {file} -> {place}: {cause}"
  "undo.move_failed": "{cause}",
  "undo.moved_on_to": "{file} was moved by a later sort (now at {place})",
  // Fixed: "No file operations were recorded for this sort session. This may be a sort that was applied before history tracking was enabled."
  "undo.no_moves_recorded": "Activity has no record of the files of this sort, so it can’t be undone.",
  // Fixed: "History has no such entry."
  "undo.no_such_entry": "Activity has no such entry.",
  // Fixed: "Session {session} not found"
  "undo.no_such_session": "Activity has no such entry.",
  // Fixed: "Failed to mark the files that are back as undone"
  "undo.not_marked": "The files are back, but Activity could not record that.",
  // Fixed: "Failed to restore {file}: {cause}"
  "undo.not_put_back": "{file} could not be put back: {cause}",
  // Fixed: "{details}: {cause}"
  "undo.not_recorded": "This could not be recorded in Activity, so nothing was moved: {cause}",
  // Fixed: "No operations found for this session."
  "undo.nothing_recorded": "Nothing is recorded for this entry.",
  "undo.only_outside": "Not moved: {file} (a matching file is at {place}, outside the sorted folder)",
  "undo.other_in_place": "{file} was not found. What is at {place} now seems to be another one.",
  // Fixed: "Refusing to move {file} onto an existing file at {place}"
  "undo.place_taken": "Another file is at {place}",
  // Fixed: "History could not finish its record of this run, perhaps because the disk was full. Make room and start Quorva again, then undo it in Activity. Nothing was changed."
  "undo.run_left_open": "Quorva could not finish its record of this run, perhaps because the disk was full. Make room and start Quorva again, then undo it in Activity. Nothing was changed.",
  "undo.sort_still_runs": "This sort is still running. Wait for it to finish, then undo it.",
  "undo.stays_beside_other": "{file} stays there, because something else is at {place}",
  "undo.stays_in_folder": "{file} can't go back yet. It stays in its folder, and will lie here: {place}",
  // Fixed: "File not found: {file} (traced to {place}, also missing)"
  "undo.traced_but_gone": "{file} was not found, not even at {place}, where a later sort had put it.",
  "undo.unclear": "Not moved: {file} (Quorva can’t tell for sure where it belongs)",
  "undo.waits_for_folder": "Its old place lies in {folder} itself now. First take the folder around that place out of there, or undo the move that put it there.",
  // Fixed: "Failed to watch {folder}: its drive does not answer"
  "unwatched.drive_silent": "Its drive does not answer.",
  // Fixed: "Failed to watch {folder}: it was moved or deleted, or its drive is not connected"
  "unwatched.folder_away": "The folder was moved or deleted, or its drive is not connected.",
  // Fixed: "Failed to watch {folder}: it is not a full path"
  "unwatched.no_full_path": "Quorva can’t watch {folder}, because that is not a full path.",
  // Fixed: "Failed to create watcher: {cause}"
  "unwatched.no_watcher": "Quorva can’t watch folders at the moment: {cause}",
  // Fixed: "Refusing to watch a protected folder — it is {reason}."
  "unwatched.refused": "Quorva does not watch this folder: it is {reason}.",
  // Fixed: "Failed to watch {folder}: {reason}"
  "unwatched.too_many_folders": "This computer allows no more watched folders (raise fs.inotify.max_user_watches).",
  // Fixed: "Failed to watch {folder}: {cause}"
  "unwatched.unreadable": "Quorva can’t read this folder: {cause}",
  "update.folder_stays": "Quorva can't replace its own folder.",
  "update.installs_already": "An update is being installed already.",
  "update.no_answer": "No release was found: {status}",
  "update.no_releases": "The service that this copy asks offers no releases.",
  "update.none": "No update available",
  "update.not_downloaded": "The update could not be downloaded: {status}",
  "update.other_files": "Quorva's folder holds files that are not its own, and an update would delete them.",
  // Fixed: "{details}"
  "update.unusable": "The update is damaged, or not made for this copy.",
  "watch.folder_limit": "this computer allows no more watched folders (raise fs.inotify.max_user_watches)",
  "watch.watcher_limit": "this computer allows no more watchers (raise fs.inotify.max_user_instances)",
  "window.goes_on": "Quorva goes on working",
  "window.hidden": "Only its window is hidden. Your desktop's menu opens it again, and Ctrl+Q quits Quorva there.",
  "window.info": "Quorva Info",
  "window.search": "Quorva Search",
  "zotero.collection_gone": "This collection is no longer in your Zotero library.",
  "zotero.key_reads_only": "This key may not write to your library. Make one with write access.",
  "zotero.lost": "{cause} Some papers may be there. Press \"Create in Zotero\" again: that adds only what is missing.",
  "zotero.no_plan": "There is no such plan.",
  "zotero.other_library": "This plan was made for another Zotero library.",
  "zotero.papers_in_one_sort": "One sort takes 1 to {most} papers.",
  "zotero.pause.one": "Zotero asks for a pause. Please try again in {count} minute.",
  "zotero.pause.other": "Zotero asks for a pause. Please try again in {count} minutes.",
  "zotero.unknown_key": "Zotero does not know this key. Copy it again from Zotero's key page.",
  "zotero.unread.one": "The language model gave no answer for {count} of the papers. It goes into the chosen collection, with the file's name as title.",
  "zotero.unread.other": "The language model gave no answer for {count} of the papers. They go into the chosen collection, with the file's name as title.",
  "zotero.without_model": "No language model answered, so all papers go into the chosen collection, with the file's name as title.",
} as const;
