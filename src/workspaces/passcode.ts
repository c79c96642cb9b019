/** The workspace's passcode on a member's device: when the owner changes it, the device has to enter it anew. */
import type { SupabaseClient } from '@supabase/supabase-js';
import { state } from '../core/state';
import { watchFirm } from '../core/store';
import {
  type Admission,
  cloud,
  connectedSession,
  initSupabaseConnection,
  messageOf,
  openWorkspace,
  reopenWorkspace,
} from '../core/sync';
import { keepPasscode } from './enter';

/**
 * Asks the workspace to let this device in, as every device does now and then. True when it wants another
 * passcode; undefined when nobody can tell now.
 */
export async function asksForPasscode(): Promise<boolean | undefined> {
  if (!cloud.raw) return undefined;
  const isHere = watchFirm();
  const passcode = state.workspacePasscode;
  try {
    const { status, has_passcode: hasPasscode } = await reopenWorkspace(state.workspaceId, { passcode });
    // The answer to the old passcode may come after the new one was entered.
    const isOutdated = !isHere() || passcode !== state.workspacePasscode;
    if (isOutdated || status === 'too_many_tries') return undefined;
    // A device that still has one is taken for a member's that the cloud has lost, also once it was shut out.
    if (passcode && status === 'opened' && hasPasscode === false) keepPasscode('');
    // A cloud may let a device listen on that was listening when the passcode changed.
    if (status === 'wrong_passcode' && cloud.channel) void cloud.raw?.removeChannel(cloud.channel);
    // Its live channel closed when the passcode changed.
    if (status === 'opened' && !(connectedSession() && cloud.channel)) void initSupabaseConnection();
    return status === 'wrong_passcode';
  } catch (error) {
    console.warn('Passcode not checked:', messageOf(error));
    return undefined;
  }
}

/**
 * Tries a passcode, and keeps the right one. A firm that has none opens to whoever knows its code, so that is asked for in its
 * place. Throws when the cloud can't be asked.
 */
export async function enterPasscode(passcode: string): Promise<Admission['status']> {
  const { status, has_passcode: hasPasscode } = await openWorkspace(state.workspaceId, { passcode });
  if (status === 'opened') keepPasscode(hasPasscode === false ? '' : passcode);
  return status;
}

let heard: SupabaseClient | undefined;

/** Calls back when the owner ends this device's membership: a device hears of its own memberships only. */
export function listenToMembership(onChange: () => void): void {
  const client = cloud.raw;
  if (!client || client === heard) return;
  heard = client;
  client
    .channel('own-memberships')
    .on('postgres_changes', { event: 'UPDATE', schema: 'public', table: 'tq_members' }, onChange)
    .subscribe();
}
