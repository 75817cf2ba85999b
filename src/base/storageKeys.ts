/** Keys that more than one module reads or removes. */
export const TOKEN_KEY = 'token'
export const TOKEN_EXPIRES_AT_KEY = 'token_expires_at'
export const USER_INFO_KEY = 'user_info'
export const CURRENT_ADDRESS_KEY = 'current_address'
export const AWAITING_ADDRESS_KEY = 'awaiting_address'
export const SEARCH_HISTORY_KEY = 'search_history'
export const SELECTED_LEDGER_BOOK_KEY = 'assistant_selected_book_id'
export const MARKET_VIP_STATUS_KEY = 'market_vip_status'
export const HOME_ADDRESS_FOR_SELECT_KEY = 'home_current_address_for_select'
export const ORDER_CONFIRM_ADDRESS_KEY = 'order_confirm_selected_address'
export const ORDER_LIST_STATUS_KEY = 'order_list_status'
export const RECRUITMENT_SUBMIT_RESULT_KEY = 'recruitment_submit_result'

/**
 * What belongs to the buyer who is logged in: it goes with the login, whichever pages were opened, and only a tab that
 * holds this login writes it. The token itself is kept by `login/session.ts`.
 */
export const BUYER_KEYS = [
  USER_INFO_KEY,
  CURRENT_ADDRESS_KEY,
  AWAITING_ADDRESS_KEY,
  SEARCH_HISTORY_KEY,
  SELECTED_LEDGER_BOOK_KEY,
  MARKET_VIP_STATUS_KEY,
  HOME_ADDRESS_FOR_SELECT_KEY,
  ORDER_CONFIRM_ADDRESS_KEY,
  ORDER_LIST_STATUS_KEY,
  RECRUITMENT_SUBMIT_RESULT_KEY,
]

/** Of these, what waits for the buyer whose login has ended. A logout and another buyer's login take it away. */
export const RETURNING_BUYER_KEYS = [SELECTED_LEDGER_BOOK_KEY, AWAITING_ADDRESS_KEY]

/** And what a visitor writes too: where his phone is, what he has searched for, and what he taps before he is asked to log in. */
export const VISITOR_KEYS = [
  CURRENT_ADDRESS_KEY,
  SEARCH_HISTORY_KEY,
  HOME_ADDRESS_FOR_SELECT_KEY,
  ORDER_LIST_STATUS_KEY,
]

/** What is being typed: `components/forms/keptForms.ts` ends it with its buyer. In browsers each tab has its own. */
export const OPEN_FORMS_KEY = 'open_forms'
/** each tab has its own */
export const OPEN_CHECKOUTS_KEY = 'open_checkouts'

/** These survive a logout. */
export const LAST_BUYER_KEY = 'last_buyer_id'
export const LOCATION_KEY = 'location'
export const CDN_DOMAINS_KEY = 'qiniu_domains'
export const TAB_BAR_ENTRY_KEY = 'tab_bar_entry'
export const LAST_TAB_BAR_PATH_KEY = 'last_tab_bar_path'

/**
 * What was sent and not heard of, where it costs money: these survive a logout and a cleared cache. Only
 * `request/unanswered.ts` reads and writes them, each buyer's for himself.
 */
export const PENDING_PAYMENT_KEY = 'pending_payment'
export const ORDER_SUBMISSIONS_KEY = 'order_submissions'
export const AFTERSALE_APPLICATIONS_KEY = 'aftersale_applications'
export const UNANSWERED_KEYS = [PENDING_PAYMENT_KEY, ORDER_SUBMISSIONS_KEY, AFTERSALE_APPLICATIONS_KEY]
