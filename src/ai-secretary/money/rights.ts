import { state } from '../../core/state';
import { hasFinancePermission, hasOfficeRights } from '../../core/user/rights';

/**
 * Whether the assistant may name or change money. It is stricter than the screens: a PIN opens those for whoever
 * sits here, but an answer stays in the conversation and may go to a model.
 */
export const canAccessFinanceForAi = () =>
  hasFinancePermission() && (!state.currentUser || hasOfficeRights(state.currentUser));
