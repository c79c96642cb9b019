/** For tests: devices that talk to a cloud through the real client library. */
import { createClient, type SupabaseClient } from '@supabase/supabase-js';
import ws from 'ws';
import type { Cloud } from './index.ts';

export function connect({ url, anonKey }: Pick<Cloud, 'url' | 'anonKey'>): SupabaseClient {
  return createClient(url, anonKey, {
    auth: { persistSession: false, autoRefreshToken: false },
    realtime: { transport: ws as never },
  });
}

/** A device that has signed in and, with a code, opened that workspace. */
export async function device(cloud: Cloud, code?: string, wishes: object = {}): Promise<SupabaseClient> {
  const client = connect(cloud);
  const { error } = await client.auth.signInAnonymously();
  if (error) throw error;
  if (code) {
    const opened = await client.rpc('open_workspace', { code, may_create: true, ...wishes });
    if (!['opened', 'created'].includes(opened.data?.status)) {
      throw new Error(`${code} not opened: ${JSON.stringify(opened.data ?? opened.error)}`);
    }
  }
  return client;
}
