/** What the title bar and the phone's header show of the user and the finance lock. */
import { userChanged } from '../core/app-events';
import { state } from '../core/state';
import { hasFinancePermission } from '../core/user/rights';
import { departmentOf } from '../core/user/roles';
import { safeColor } from '../core/values/colors';
import { cx, quietEmoji, useEmitter } from '../ui';
import { isLoggedOut } from './device-user';
import { onFinanceHeaderChipClick } from './finance-lock';
import { openLoginModal } from './login-modal';

/**
 * Without a current user the name stays empty and the role reads ADMIN. While logged out the name
 * stands alone, without the department.
 */
export function UserChip() {
  // `state` is read while drawing, so the chip depends on this event to show another user, name or
  // colour.
  useEmitter(userChanged);
  const user = state.currentUser;
  return (
    <button
      id="user-chip"
      class="chip current-user-chip"
      title="사용자 전환"
      onClick={() => openLoginModal()}
    >
      <i id="current-user-dot" class="dot" style={{ background: safeColor(user?.color) }} />
      <span id="current-user-name">
        {user && (isLoggedOut() ? user.name : `${user.name} (${departmentOf(user)})`)}
      </span>
      <small id="current-user-role">{(user?.role ?? 'admin').toUpperCase()}</small>
    </button>
  );
}

/**
 * Shared by the desktop chip and the phone's button, which differ in id and label. It uses a hook
 * itself, so it has to be called unconditionally while a component draws.
 */
function useFinanceButton(id: string) {
  useEmitter(userChanged);
  // Read anew at each drawing. The title, the class and the callers' labels all follow this one
  // value, so they can't contradict each other.
  const isOpen = hasFinancePermission();
  const title = isOpen
    ? '현재 대표·관리자 권한으로 견적서·거래명세서·매출이 표시됩니다. (클릭 시 직원 공유모드로 즉시 잠금)'
    : '현재 직원 공유모드로 견적서·거래명세서·매출이 숨겨져 있습니다. (클릭하여 대표/관리자 PIN으로 잠금 해제)';
  const button = {
    id,
    title,
    class: cx('chip finance-chip', isOpen && 'open'),
    // The wrapper keeps the click event from being passed on as an argument.
    onClick: () => onFinanceHeaderChipClick(),
  };
  return { isOpen, button };
}

export function FinanceChip() {
  const { isOpen, button } = useFinanceButton('finance-role-chip');
  return (
    <button {...button}>
      <span id="finance-role-icon">{quietEmoji(isOpen ? '👑' : '🔒')}</span>
      <span id="finance-role-label">{isOpen ? '매출·견적 열람중' : '직원모드(매출숨김)'}</span>
    </button>
  );
}

export function PhoneFinanceButton() {
  const { isOpen, button } = useFinanceButton('m-btn-finance-role');
  return (
    <button {...button}>
      <span id="m-finance-role-text">{isOpen ? '👑대표' : '🔒직원'}</span>
    </button>
  );
}
