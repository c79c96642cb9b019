/** Once a minute, the member's minutes of active use go to the cloud that the firm has set up. */
import { readLocalJson, writeLocal } from '../core/device/local-storage';
import { now, today } from '../core/values/dates';
import { deterministicUuid, getIdentity } from './identity';
import { EDITION, makerCloud } from './maker';
import { mergeMeters, meterOf, minutesFor, type UsageMeter, withMinutes } from './usage-meter';

const METER = 'zodaz_usage_meter_v1';

const startedAt = Date.now();
let lastTick = startedAt;
let meter: UsageMeter | undefined;
let isMerged = false;

export async function tickActiveUsageMeter(isInitial = false): Promise<void> {
  const client = makerCloud();
  const who = getIdentity();
  if (!client || !who.workspaceId) return;
  if (!isInitial && document.hidden) {
    // The clock moves on while the page is hidden, or the first tick after its return would count
    // the hidden time as use.
    lastTick = Date.now();
    return;
  }
  // The id follows from the usage key alone, so devices with the same key and firm write to one
  // row, and the upsert below replaces it instead of adding another.
  const id = deterministicUuid(`usage_meter:${who.usageKey}`);
  const rows = client.from('tq_audit_logs');
  const day = today();
  meter ??= meterOf(readLocalJson(METER), day);
  if (!isMerged) {
    // This is set before the await, so a tick that comes during the read doesn't merge a second
    // time. The empty day given to meterOf matches no real day: a record without a date adds
    // nothing to today's minutes.
    isMerged = true;
    const own = rows.select('after_data').eq('workspace_id', who.workspaceId).eq('id', id);
    const { data } = await own.maybeSingle();
    if (data) meter = mergeMeters(meter, meterOf(data.after_data, ''), day);
  }
  const minutes = isInitial ? 1 : minutesFor((Date.now() - lastTick) / 1000);
  lastTick = Date.now();
  meter = withMinutes(meter, minutes, day);
  // The count is kept on the device before it is sent, so a failed upload doesn't lose it and the
  // next one carries it along.
  writeLocal(METER, JSON.stringify(meter));

  const name = who.userName || who.email || who.workspaceId;
  const usage = {
    product: EDITION,
    workspace_id: who.workspaceId,
    email_norm: who.email,
    phone_digits: who.phoneDigits,
    user_name: who.userName,
    device_type: who.deviceType,
    ...meter,
    session_started_at: new Date(startedAt).toISOString(),
    session_minutes: Math.max(1, Math.round((Date.now() - startedAt) / 60_000)),
    last_seen_at: now(),
  };
  await rows.upsert(
    {
      id,
      workspace_id: who.workspaceId,
      actor_id: null,
      actor_name: name,
      action_type: 'usage_heartbeat',
      target_type: 'member_usage_stats',
      target_id: who.usageKey,
      target_title: name,
      before_data: null,
      after_data: usage,
      created_at: now(),
    },
    { onConflict: 'workspace_id,id' },
  );
}
