/**
 * Everything that the program stores on a device, and whose each thing is. The compiler refuses a key of localStorage
 * that isn't declared here; backups, merges, moves to another PC and the change of firm follow what is.
 */

/**
 * `firm`: a copy of a row that all devices share, which counts. `firm-here`: the firm's, but this PC keeps it; it goes
 * into the backups, and moves with the PC's data. `person`: whoever works here. `device`: this device's, or fetched
 * again. `secret`: the same, and never in a backup or a log.
 */
type Owner = 'firm' | 'firm-here' | 'person' | 'device' | 'secret';

interface Declared {
  of: Owner;
  /** Of the firm's lists: whether its entries stand under their names, or one after the other. */
  entries?: 'named' | 'in order';
  /**
   * Belongs to a login, PIN or sender of one firm: it is put away when another is entered, and comes back with the firm. For a
   * firm that is new here, it stays as it is (`kept`), or there is none (`forgotten`).
   */
  inNewFirm?: 'kept' | 'forgotten';
  /** The field of its rows that names a client: it follows when the client gets another name. */
  party?: string;
  /** The rows, record or file of the host that hold more of it, or the same. */
  also?: string;
}

/** One for the device. */
const KEYS = {
  // Which firm, and who works here.
  zodaz_workspace_id: { of: 'device' },
  zodaz_workspace_name: { of: 'device' },
  zodaz_workspace_passcode: { of: 'secret' },
  zodaz_former_workspace_id: { of: 'device' },
  zodaz_unchecked_workspace_id: { of: 'device' },
  zodaz_plain_keys_workspace: { of: 'device' },
  zodaz_first_lists_workspace: { of: 'device' },
  zodaz_passcode_lock: { of: 'device' },
  zodaz_member_role: { of: 'device' },
  zodaz_staff_role_by_cloud: { of: 'device' },
  zodaz_user_name: { of: 'device' },
  zodaz_member_name: { of: 'device' },
  zodaz_member_email: { of: 'device' },
  zodaz_member_phone: { of: 'device' },
  zodaz_pelmo_id: { of: 'device' },
  zodaz_pin_confirmed_user_id: { of: 'secret' },
  zodaz_confirmed_pin: { of: 'secret' },
  zodaz_wrong_pins: { of: 'device' },
  zodaz_personal_cal_lock_v1: { of: 'secret' },
  zodaz_personal_cal_lock_reset_v1: { of: 'secret' },
  zodaz_personal_cal_locked_at_v1: { of: 'device' },

  // The firm's.
  zodaz_quote_supplier_config_v2: { of: 'firm', also: 'the memo row "supplier_cfg"' },
  zodaz_quote_supplier_workspace: { of: 'device' },
  tekvo_quote_supplier_config_v1: { of: 'firm' },
  psm_batch_email_tpl_v1: { of: 'firm', also: 'the memo row "statement_letter"' },
  psm_batch_email_tpl_purchase_v1: { of: 'firm', also: 'the memo row "statement_letter"' },

  // Accounts and keys of services.
  zodaz_sb_url: { of: 'device', also: 'supabaseUrl of the host' },
  zodaz_sb_key: { of: 'secret', also: 'supabaseAnonKey of the host' },
  zodaz_pps_service_key_v1: { of: 'secret', also: 'ppsServiceKey of the host' },

  // How the program looks and sounds here.
  zodaz_theme: { of: 'device' },
  zodaz_font_scale: { of: 'device' },
  zodaz_layout_mode: { of: 'device' },
  zodaz_view_mode: { of: 'device' },
  zodaz_scope_filter: { of: 'device' },
  zodaz_memo_scope: { of: 'device' },
  zodaz_postit_color: { of: 'device' },
  zodaz_side_width: { of: 'device' },
  zodaz_portrait_side_height: { of: 'device' },
  zodaz_portrait_swapped: { of: 'device' },
  zodaz_top_ratio: { of: 'device' },
  zodaz_memo_board_custom_h_v1: { of: 'device' },
  zodaz_memo_input_height: { of: 'device' },
  zodaz_memo_popup_th: { of: 'device' },
  zodaz_postit_width_bugfix_v2: { of: 'device' },
  zodaz_postit_custom_widths_v1: { of: 'device' },
  zodaz_studio_sb_menu_order_v1: { of: 'device' },
  zodaz_studio_sb_width_v1: { of: 'device' },
  zodaz_mini_widget: { of: 'device' },
  zodaz_modal_text_zoom_v1: { of: 'device' },
  zodaz_cal_col_weights_v1: { of: 'device' },
  zodaz_m_hint_closed: { of: 'device' },
  zodaz_fab_pos_ai_v1: { of: 'device' },
  zodaz_fab_pos_chat_v1: { of: 'device' },
  zodaz_chat_panel_rect_v1: { of: 'device' },
  zodaz_chat_theme_v1: { of: 'device' },
  ai_sec_drawer_bounds_v1: { of: 'device' },
  zodaz_boq_ui_theme_v1: { of: 'device' },
  zodaz_xlsx_theme_v1: { of: 'device' },
  erp_print_theme: { of: 'device' },
  psm_quick_doc_type_v1: { of: 'device' },
  zodaz_sound_enabled: { of: 'device' },
  zodaz_msg_bell_enabled: { of: 'device' },
  zodaz_secretary_voice_enabled: { of: 'device' },
  zodaz_secretary_voice_persona: { of: 'device' },
  zodaz_ai_greeting_voice_enabled: { of: 'device' },

  // What this device has done, seen and fetched.
  zodaz_device_id: { of: 'device' },
  zodaz_chat_client_dev_id_v1: { of: 'device' },
  zodaz_settings_saved: { of: 'device' },
  zodaz_first_picture_v1: { of: 'device' },
  zodaz_local_images: { of: 'device' },
  zodaz_cloud_image_sync: { of: 'device' },
  cal_storage_url_map_v2: { of: 'device' },
  zodaz_boq_blank_migrated_v1: { of: 'device' },
  zodaz_ota_version: { of: 'device' },
  zodaz_ota_failed_version: { of: 'device' },
  zodaz_ota_just_updated: { of: 'device' },
  zodaz_usage_meter_v1: { of: 'device' },
  zodaz_reminder_mails_told: { of: 'device' },
  zodaz_alerts_shown_v1: { of: 'device' },
  zodaz_dm_notified_v1: { of: 'device' },
  zodaz_last_dm_to: { of: 'person' },
  zodaz_read_admin_notes_v1: { of: 'device' },
  zodaz_dismissed_direct_notice: { of: 'device' },
  app_upd_popup_dismissed_velmar: { of: 'device' },
  cal_sidebar_ads_cache_velmar: { of: 'device' },

  // The community: posts lie in the cloud.
  zodaz_lounge_nickname: { of: 'person' },
  tekvo_lounge_nickname: { of: 'person' },
  zodaz_lounge_region: { of: 'person' },
  tekvo_lounge_region: { of: 'person' },
  zodaz_pelmo_liked_posts_v1: { of: 'person' },
  zodaz_pelmo_outbox_v1: { of: 'device' },
  zodaz_pelmo_comments_cache_v1: { of: 'device' },
  zodaz_pelmo_lounge_cache_v1: { of: 'device' },
  zodaz_pelmo_gallery_cache_v1: { of: 'device' },
  tekvo_pelmo_trade_pub_v1: { of: 'device' },
  tekvo_pelmo_trade_priv_v1: { of: 'person' },
  tekvo_pelmo_jobs_pub_v1: { of: 'device' },
  tekvo_pelmo_jobs_priv_v1: { of: 'person' },
  tekvo_pelmo_lounge_priv_v1: { of: 'person' },
  tekvo_pelmo_gallery_priv_v1: { of: 'person' },
  tekvo_pelmo_sites_pub_v1: { of: 'device' },
} as const satisfies Record<string, Declared>;

/** One for each firm, key or window: "_" and its code follow the name. */
const FAMILIES = {
  zodaz_fav_quote_items: { of: 'firm', entries: 'named', also: 'the memo row "firm_lists"' },
  zodaz_shared_price_dict_v1: { of: 'firm-here', entries: 'named' },
  zodaz_designer_custom_sites_v1: { of: 'firm-here', entries: 'in order' },
  zodaz_designer_fav_sites_v1: { of: 'firm-here', entries: 'in order' },
  quote_learn_db_v1: { of: 'firm-here', also: 'quote_learning of the host' },
  quote_learn_history_v1: { of: 'firm-here', also: 'quote_learning of the host' },

  zodaz_vendor_meta_v1: { of: 'firm', also: 'the rows of the clients' },
  psm_auto_stmt_schedules_v1: { of: 'firm', also: 'rows of the audit table' },
  ai_sec_memories_v1: { of: 'firm', also: 'the memo row "ai_memory"' },
  zodaz_calendar_db: { of: 'firm', also: 'all rows' },
  zodaz_store_large: { of: 'device' },
  zodaz_store_late: { of: 'firm', also: 'all rows' },
  zodaz_daily_backups_v1: { of: 'device' },

  ai_sec_chat_persist_v1_zodaz: { of: 'person' },
  zodaz_removed_user: { of: 'device' },
  zodaz_known_members: { of: 'device' },
  zodaz_pin_reset: { of: 'device' },
  zodaz_used_mail_keys: { of: 'device' },
  zodaz_own_lists: { of: 'device' },
  zodaz_changed_at: { of: 'device' },
  zodaz_cloud_init: { of: 'device' },
  zodaz_cloud_visit: { of: 'device' },
  zodaz_device_owner: { of: 'device' },
  zodaz_device_keys: { of: 'device' },
  zodaz_device_rights: { of: 'device' },
  zodaz_device_person: { of: 'device' },
  zodaz_session: { of: 'secret', also: 'cloudSession of the host' },

  multi_ai_cfg_v1_zodaz: { of: 'secret', also: 'multiAiCfg of the host' },
  zodaz_ocr_gemini_key: { of: 'secret', also: 'ocrGeminiKey of the host' },
  multi_ai_health_v1_zodaz: { of: 'device' },
  zodaz_ai_key_marks: { of: 'device' },
  ai_sec_quota_state: { of: 'device' },
  ai_sec_ranked_models_v2: { of: 'device' },
  gemini_aq_mode: { of: 'device' },
  ocr_last_ok_v4: { of: 'device' },
  ocr_avail_models_v4: { of: 'device' },
  ocr_m404: { of: 'device' },
  ocr_rpd429: { of: 'device' },

  cal_modal_pref_v1: { of: 'device' },
} as const satisfies Record<string, Declared>;

/** One for the firm that is open or was here first, and one with a code for each other. */
const OF_FIRST_FIRM = {
  zodaz_work_items: { of: 'firm', entries: 'in order', also: 'the memo row "firm_lists"' },
  zodaz_subtask_presets: { of: 'firm', entries: 'in order', also: 'the memo row "firm_lists"' },
  zodaz_quote_presets: { of: 'firm', entries: 'in order', also: 'the memo row "firm_lists"' },
  zodaz_boq_master_db_v1: { of: 'firm-here', also: 'work_records of the host' },
  zodaz_boq_projects_v1: { of: 'firm-here', also: 'work_records of the host' },
  zodaz_boq_active_project_v1: { of: 'firm-here', also: 'work_records of the host' },
  tekvo_permit_as_tracker_v1: { of: 'firm', party: 'client', also: 'rows of the memo table' },

  zodaz_current_user_id: { of: 'device', inNewFirm: 'kept', also: 'login of the host' },
  zodaz_finance_lock_mode: { of: 'device', inNewFirm: 'kept', also: 'login of the host' },
  zodaz_finance_master_pin: { of: 'secret', inNewFirm: 'forgotten' },
  zodaz_finance_opened_with: { of: 'secret', inNewFirm: 'forgotten' },
  psm_batch_smtp_cfg_v1: {
    of: 'secret',
    inNewFirm: 'forgotten',
    also: 'smtpHost and what follows it, of the host',
  },
  zodaz_smtp_webhook: { of: 'secret', inNewFirm: 'forgotten' },
  zodaz_day_steps: { of: 'device' },
  zodaz_pps_cached_items_v1: { of: 'device' },
} as const satisfies Record<string, Declared>;

export type FirstFirmKey = keyof typeof OF_FIRST_FIRM;
type PersonKey = NamesOf<typeof KEYS, 'person'>;
export type StoredKey =
  | keyof typeof KEYS
  | FirstFirmKey
  | `${PersonKey}_of_${string}`
  | `${keyof typeof FAMILIES | FirstFirmKey}_${string}`;

/** IndexedDB. */
export const INDEXED_DB = {
  /** Photos and files by their content, of the rows and of the backups. */
  media: { of: 'firm' },
  /** The rows, the backups, the copy of localStorage, and in a browser what `work_records` is on a PC. */
  stores: { of: 'firm' },
  /** Half-typed work. */
  desks: { of: 'person' },
} as const satisfies Record<string, Declared>;

/** Settings among the rows of the memo table, by their scope. */
const SETTINGS_ROWS = {
  supplier_cfg: { of: 'firm' },
  statement_letter: { of: 'firm' },
  ai_memory: { of: 'firm' },
  firm_lists: { of: 'firm' },
} as const satisfies Record<string, Declared>;
export const isSetting = ({ scope = '' }: { scope?: string }) => Object.hasOwn(SETTINGS_ROWS, scope);

/** In the host's data folder. Where `isOfPc`, the PC's name follows: a new PC takes its own copy over. */
export const DATA_FILES = {
  zodaz_store: { of: 'firm', isOfPc: true },
  work_records: { of: 'firm-here', isOfPc: true },
  zodaz_config: { of: 'device', isOfPc: true },
  late_rows: { of: 'firm', isOfPc: true },
  quote_learning: { of: 'firm-here' },
  images: { of: 'firm' },
  attached_files: { of: 'firm' },
  backups: { of: 'firm' },
} as const satisfies Record<string, Declared & { isOfPc?: boolean }>;

type NamesOf<T, O extends Owner> = { [K in keyof T]: T[K] extends { of: O } ? K : never }[keyof T];
/** What the firm has in localStorage, or a copy of it there. */
export type FirmKey =
  | NamesOf<typeof KEYS, 'firm' | 'firm-here'>
  | NamesOf<typeof FAMILIES, 'firm' | 'firm-here'>
  | NamesOf<typeof OF_FIRST_FIRM, 'firm' | 'firm-here'>;

export const ownerOf = (name: string): Owner | undefined => ALL[name]?.of;

type ListsOf<T> = { [K in keyof T]: T[K] extends { entries: string } ? K : never }[keyof T];
/** A list of the firm's that lies in localStorage. */
export type FirmListName = ListsOf<typeof FAMILIES> | ListsOf<typeof OF_FIRST_FIRM>;

const ALL: Readonly<Record<string, Declared>> = { ...KEYS, ...FAMILIES, ...OF_FIRST_FIRM };

export const FIRM_LISTS = Object.keys(ALL).filter((name) => ALL[name]!.entries) as FirmListName[];
/** Those that all devices have. */
export const SHARED_LISTS = FIRM_LISTS.filter((name) => ALL[name]!.of === 'firm');
/** Its entries have nothing to do with each other, so that those of two devices can always stand together. */
export const isCollection = (name: FirmListName) => ALL[name]!.entries === 'named';
/** What is put away when another user logs in. */
export const OF_PERSON = (Object.keys(KEYS) as (keyof typeof KEYS)[]).filter(
  (name): name is PersonKey => KEYS[name].of === 'person',
);

/** What is put away when this device enters another firm. */
export const OF_FIRM_SESSION = (Object.keys(OF_FIRST_FIRM) as FirstFirmKey[]).filter(
  (name) => ALL[name]!.inNewFirm,
);
export const isForgottenInNewFirm = (name: FirstFirmKey) => ALL[name]!.inNewFirm === 'forgotten';
export const isOfFirstFirm = (name: string): name is FirstFirmKey => Object.hasOwn(OF_FIRST_FIRM, name);

/** Where the rows of a record name a client, which may get another name. */
export const partyFieldOf = (name: string): string | undefined => ALL[name]?.party;
