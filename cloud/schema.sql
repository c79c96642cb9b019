-- The firm's cloud: tables, who may reach which row, files, change feeds.
-- Run it as it is in the SQL editor of a hosted project, or let `npm run cloud` apply it.
-- Running it again keeps what is there and brings the rules up to date. A column that a table gets later
-- needs its own `alter table … add column if not exists`, because the table exists already.

create schema if not exists private;
grant usage on schema private to authenticated;
create schema if not exists extensions;
create extension if not exists pgcrypto with schema extensions;

-- Some functions name tables that are created further down.
set check_function_bodies = off;

-- ─── Workspaces and their devices ──────────────────────────────────────────────────────────────────────

-- Folder of a workspace in the file store. The page builds the same name: a plain code stays as it is, any
-- other keeps its plain characters and gets a hash, 32-bit FNV-1a over the UTF-16 units, read twice.
create or replace function private.workspace_folder(code text) returns text
language plpgsql immutable strict parallel safe set search_path = '' as $$
declare
  units bigint[] := '{}';
  point bigint;
  hash bigint := 2166136261;
  kept text := left(regexp_replace(code, '[^A-Za-z0-9_-]', '', 'g'), 16);
begin
  if code ~ '^[A-Za-z0-9_-]{1,48}$' then
    return code;
  end if;
  for i in 1..char_length(code) loop
    point := ascii(substr(code, i, 1));
    units := units || case
      when point < 65536 then array[point]
      else array[55296 + ((point - 65536) >> 10), 56320 + ((point - 65536) & 1023)]
    end;
  end loop;
  foreach point in array units || units loop
    hash := ((hash # point) * 16777619) & 4294967295;
  end loop;
  return (case when kept = '' then 'ws' else kept end) || '_' || lpad(to_hex(hash), 8, '0');
end $$;

create table if not exists public.tq_workspaces (
  workspace_id text primary key check (char_length(workspace_id) between 1 and 120),
  workspace_name text not null default '누브라 AI 비서',
  direct_notice text not null default '',
  direct_notice_at text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  -- Unique, so that nobody can take a code whose files would land in another firm's folder.
  folder text not null unique generated always as (private.workspace_folder(workspace_id)) stored
);

-- One row for each device in a workspace. A membership that has ended keeps its row, so that the device
-- hears of the end through its change feed. `role` is how the device joined, and "staff" is permanent;
-- whether it is an owner is decided by `private.owned_workspaces`.
create table if not exists public.tq_members (
  id uuid primary key default gen_random_uuid(),
  workspace_id text not null references public.tq_workspaces on delete cascade,
  device_id uuid not null,
  role text not null check (role in ('owner', 'staff')),
  joined_at timestamptz not null default now(),
  ended_at timestamptz,
  unique (device_id, workspace_id)
);
create index if not exists tq_members_workspace on public.tq_members (workspace_id);
alter table public.tq_members
  -- The device gave an administrator's PIN through an admin link, or set that PIN itself.
  add column if not exists gave_admin_pin boolean not null default false,
  -- Whose PIN that was. Devices of before this column count for every administrator.
  add column if not exists pin_user_id uuid,
  -- The user whose login on this device the database has verified.
  add column if not exists login_user_id uuid,
  -- Who works here, as the device says (`work_as`): what is taken from a member is taken from his devices.
  add column if not exists user_id uuid,
  -- What he was called when he was removed: the owner may enter him anew under that name.
  add column if not exists removed_name text,
  add column if not exists seen_at timestamptz not null default now();
do $$
begin
  if not exists (
    select from pg_attribute where attrelid = 'public.tq_members'::regclass and attname = 'is_founder'
  ) then
    alter table public.tq_members add column is_founder boolean not null default false;
    update public.tq_members set is_founder = true where id in (
      select distinct on (workspace_id) id from public.tq_members order by workspace_id, joined_at);
  end if;
end $$;

-- In clear, because every owner device shows the present passcode and puts it into invitations.
create table if not exists private.passcodes (
  workspace_id text primary key references public.tq_workspaces on delete cascade,
  passcode text not null
);

create table if not exists private.tries (
  device_id uuid not null,
  code text not null,
  since timestamptz not null default now(),
  count integer not null default 1,
  last_guess bytea not null,
  primary key (device_id, code)
);

create table if not exists private.visitors (
  id uuid primary key default gen_random_uuid(),
  workspace_id text not null references public.tq_workspaces on delete cascade,
  visits bigint not null default 1
);

create or replace function private.my_workspaces() returns setof text
language sql stable security definer set search_path = '' as $$
  select workspace_id from public.tq_members where device_id = (select auth.uid()) and ended_at is null
$$;

create or replace function private.my_folders() returns setof text
language sql stable security definer set search_path = '' as $$
  select folder from public.tq_workspaces where workspace_id in (select private.present_workspaces())
$$;

create or replace function private.admins(code text) returns table (id uuid, pin_code text, created_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select u.id, u.pin_code, u.created_at from public.tq_users u
  where u.workspace_id = code and u.role = 'admin' and u.is_active is not false
$$;

-- An owner by founding or by an administrator's PIN, as opposed to one by the passcode alone.
create or replace function private.is_proven_owner(m public.tq_members) returns boolean
language sql stable security definer set search_path = '' as $$
  select m.is_founder or m.gave_admin_pin
    or exists (select from private.admins(m.workspace_id) a where a.id = m.login_user_id)
$$;

-- Who works on a device. One with an older program doesn't say so, but signs what it writes into the history.
create or replace function private.user_of(m public.tq_members) returns uuid
language sql stable security definer set search_path = '' as $$
  select coalesce(m.user_id, (
    select l.actor_id::uuid from public.tq_audit_logs l
    where l.workspace_id = m.workspace_id and l.author_id = m.device_id
      and l.actor_id ~ '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$'
    order by l.created_at desc limit 1))
$$;

create or replace function private.has_admin_pin(code text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from private.admins(code) a where a.pin_code <> '')
$$;

-- Staff invitations carry the passcode, so it makes an owner only while there is no PIN to ask for.
create or replace function private.owned_workspaces() returns setof text
language sql stable security definer set search_path = '' as $$
  select m.workspace_id from public.tq_members m
  where m.device_id = (select auth.uid()) and m.ended_at is null
    and (private.is_proven_owner(m) or (m.role = 'owner' and not private.has_admin_pin(m.workspace_id)))
$$;

-- Until an administrator has a PIN, the code and the passcode open the books to whoever has them. That makes nobody
-- the one who may lock the others out: PINs of administrators, their removal and the passcode are the founder's, and
-- once he hasn't been there for two weeks, those of the device that has been here longest.
create or replace function private.key_workspaces() returns setof text
language sql stable security definer set search_path = '' as $$
  select m.workspace_id from public.tq_members m
  where m.device_id = (select auth.uid()) and m.ended_at is null and (private.is_proven_owner(m)
    or (m.role = 'owner' and not private.has_admin_pin(m.workspace_id) and not exists (
      select from public.tq_members other
      where other.workspace_id = m.workspace_id and other.ended_at is null and other.id <> m.id
        and other.seen_at > now() - interval '14 days'
        and (other.is_founder or (other.role = 'owner' and other.joined_at < m.joined_at)))))
$$;

create or replace function private.holds_keys(code text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from private.key_workspaces() as held where held = code)
$$;

-- Where this device's user is still a member, or where it hasn't said who that is.
create or replace function private.present_workspaces() returns setof text
language sql stable security definer set search_path = '' as $$
  select m.workspace_id from public.tq_members m
  where m.device_id = (select auth.uid()) and m.ended_at is null and (m.user_id is null
    or exists (select from public.tq_users u
      where u.workspace_id = m.workspace_id and u.id = m.user_id and u.is_active is not false))
  union
  select private.owned_workspaces()
$$;

-- Where this device may change what all share: not for a viewer.
create or replace function private.editable_workspaces() returns setof text
language sql stable security definer set search_path = '' as $$
  select m.workspace_id from public.tq_members m
  where m.device_id = (select auth.uid()) and m.ended_at is null and (m.user_id is null
    or exists (select from public.tq_users u where u.workspace_id = m.workspace_id and u.id = m.user_id
      and u.is_active is not false and u.role <> 'viewer'))
  union
  select private.owned_workspaces()
$$;

-- Where this device has proven the finance right: as an owner, or while a manager's login lasts.
create or replace function private.finance_workspaces() returns setof text
language sql stable security definer set search_path = '' as $$
  select private.owned_workspaces()
  union
  select m.workspace_id from public.tq_members m
  join public.tq_users u on u.workspace_id = m.workspace_id and u.id = m.login_user_id
  where m.device_id = (select auth.uid()) and m.ended_at is null and u.role = 'manager' and u.is_active is not false
$$;

create or replace function private.is_owner(code text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from private.owned_workspaces() as owned where owned = code)
$$;

create or replace function private.is_member(code text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from private.my_workspaces() as mine where mine = code)
$$;

-- Called before any work whose cost grows with the length of a text.
create or replace function private.check_length(what text, value text, most integer) returns void
language plpgsql immutable set search_path = '' as $$
begin
  if char_length(value) > most then
    raise exception 'the % is longer than % characters', what, most using errcode = '22001';
  end if;
end $$;

-- Counts a guess and tells whether it may be looked at: `most` different ones in five minutes. The row's
-- lock makes guesses sent side by side wait for each other.
create or replace function private.may_try(device uuid, code text, guess text, most integer) returns boolean
language sql volatile security definer set search_path = '' as $$
  insert into private.tries as t (device_id, code, last_guess)
  values (device, may_try.code, sha256(convert_to(guess, 'UTF8')))
  on conflict (device_id, code) do update set
    since = case when t.since < now() - interval '5 minutes' then now() else t.since end,
    count = case
      when t.since < now() - interval '5 minutes' then 1
      when t.last_guess = excluded.last_guess then t.count
      else t.count + 1
    end,
    last_guess = excluded.last_guess
  returning count <= most
$$;

drop function if exists private.join_workspace(text, text);

-- Guessing a code, which opens a workspace that has no passcode.
create or replace function private.may_try_code(code text) returns boolean
language sql volatile security definer set search_path = '' as $$
  select private.may_try(auth.uid(), '', code, 30)
$$;

-- Guessing a passcode. Whoever guesses can sign in as one new device after the other, so that devices which
-- were never in the workspace share a number of guesses as well.
create or replace function private.may_try_passcode(code text, guess text) returns boolean
language sql volatile security definer set search_path = '' as $$
  select private.may_try(auth.uid(), 'passcode ' || code, guess, 5) and (
    exists (select from public.tq_members m where m.workspace_id = code and m.device_id = auth.uid())
    or private.may_try('00000000-0000-0000-0000-000000000000', 'passcode ' || code, guess, 10)
  )
$$;

-- Opens, joins or creates a workspace for the calling device. A member is let in whatever it sends, so
-- that an owner device survives a passcode changed elsewhere. The answer's `role` says whether the device is
-- an owner now: `as_staff` can lower it, and nothing in this call raises it.
create or replace function public.open_workspace(
  code text,
  passcode text default '',
  workspace_name text default '',
  as_staff boolean default false,
  may_create boolean default false
) returns json
language plpgsql volatile security definer set search_path = '' as $$
#variable_conflict use_variable
declare
  given text := coalesce(passcode, '');
  secret text;
  outcome text := 'opened';
  workspace public.tq_workspaces;
begin
  if auth.uid() is null then
    raise exception 'sign in first' using errcode = '42501';
  end if;

  perform private.check_length('workspace code', code, 120), private.check_length('passcode', given, 1000),
    private.check_length('workspace name', workspace_name, 1000);

  if not private.is_member(code) then
    if not private.may_try_code(code) then
      return json_build_object('status', 'too_many_tries');
    end if;
    select p.passcode into secret from private.passcodes p where p.workspace_id = code;
    if not found and may_create and not as_staff then
      -- Two devices may create the same code at once: the one whose row gets in has created it.
      insert into public.tq_workspaces (workspace_id, workspace_name)
      values (code, coalesce(nullif(trim(workspace_name), ''), '내 달력'))
      on conflict (workspace_id) do nothing;
      if found then
        insert into private.passcodes values (code, given);
        outcome := 'created';
      end if;
      select p.passcode into secret from private.passcodes p where p.workspace_id = code;
    end if;
    if secret is null then
      return json_build_object('status', 'not_found');
    end if;
    if secret <> '' and outcome <> 'created' then
      if not private.may_try_passcode(code, given) then
        return json_build_object('status', 'too_many_tries');
      end if;
      if secret <> given then
        return json_build_object('status', 'wrong_passcode');
      end if;
      delete from private.tries t where t.device_id = auth.uid() and t.code = 'passcode ' || code;
    end if;
  end if;

  insert into public.tq_members as m (workspace_id, device_id, role, is_founder)
  values (code, auth.uid(), case when as_staff or private.has_admin_pin(code) then 'staff' else 'owner' end,
    outcome = 'created')
  on conflict (device_id, workspace_id) do update
  set role = case when as_staff then 'staff' else m.role end, ended_at = null, seen_at = now()
  where m.ended_at is not null or (as_staff and m.role <> 'staff') or m.seen_at < now() - interval '1 day';
  select w.* into workspace from public.tq_workspaces w where w.workspace_id = code;
  return json_build_object(
    'status', outcome,
    'role', case when private.is_owner(code) then 'owner' else 'staff' end,
    'holds_keys', private.holds_keys(code),
    'is_founder', exists (select from public.tq_members m
      where m.workspace_id = code and m.device_id = auth.uid() and m.is_founder),
    'name', workspace.workspace_name,
    'has_passcode', exists (select from private.passcodes p where p.workspace_id = code and p.passcode <> '')
  );
end $$;

-- A stored PIN is a bcrypt hash or, in old rows, the PIN itself. The cost is capped because the row's writer
-- chooses it.
create or replace function private.pin_matches(pin text, stored text) returns boolean
language sql stable set search_path = '' as $$
  select case
    when stored ~ '^\$2[aby]\$(0[4-9]|10)\$[./A-Za-z0-9]{53}$'
      then extensions.crypt(pin, '$2a' || substr(stored, 4)) = '$2a' || substr(stored, 4)
    else stored <> '' and stored not like '$2_$%' and stored = pin
  end
$$;

-- Five wrong PINs in five minutes for a device and ten for the workspace, since whoever holds an invitation
-- can join as one new device after the other.
create or replace function private.may_try_pin(code text, guess text) returns boolean
language sql volatile security definer set search_path = '' as $$
  select case when private.may_try(auth.uid(), 'pin ' || code, guess, 5)
    then private.may_try('00000000-0000-0000-0000-000000000000', 'pin ' || code, guess, 10) else false end
$$;

-- A right PIN isn't counted and leaves no fast hash behind. Earlier wrong ones stay counted, or a login with
-- one's own PIN would buy new guesses at somebody else's.
create or replace function private.uncount_pin(code text) returns void
language sql volatile security definer set search_path = '' as $$
  update private.tries t set count = t.count - 1, last_guess = ''
  where t.device_id in (auth.uid(), '00000000-0000-0000-0000-000000000000') and t.code = 'pin ' || uncount_pin.code
$$;

create or replace function private.check_pin_request(code text, pin text) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if not private.is_member(code) then
    raise exception 'open the workspace first' using errcode = '42501';
  end if;
  perform private.check_length('PIN', pin, 72);
end $$;

-- An admin link: the PIN of any administrator makes this device an owner until that PIN changes.
create or replace function public.claim_ownership(code text, pin text) returns json
language plpgsql volatile security definer set search_path = '' as $$
#variable_conflict use_variable
declare
  admin_id uuid;
begin
  perform private.check_pin_request(code, pin);
  if not private.has_admin_pin(code) then
    return json_build_object('status', 'no_pin');
  end if;
  if not private.may_try_pin(code, coalesce(pin, '')) then
    return json_build_object('status', 'too_many_tries');
  end if;
  select a.id into admin_id
  from (select * from private.admins(code) a where a.pin_code <> '' order by a.created_at limit 20) a
  where private.pin_matches(pin, a.pin_code) limit 1;
  if not found then
    return json_build_object('status', 'wrong_pin');
  end if;
  perform private.uncount_pin(code);
  update public.tq_members m set gave_admin_pin = true, pin_user_id = admin_id
  where m.workspace_id = code and m.device_id = auth.uid();
  return json_build_object('status', 'accepted', 'user_id', admin_id);
end $$;

-- A login, in the place of the last one. An administrator's makes this device an owner while it lasts; a
-- manager's lets it edit that manager's own row. The default PINs are public, so they prove nothing.
create or replace function public.log_in(code text, user_id uuid, pin text) returns json
language plpgsql volatile security definer set search_path = '' as $$
#variable_conflict use_variable
declare
  person public.tq_users;
begin
  perform private.check_pin_request(code, pin);
  select u.* into person from public.tq_users u
  where u.workspace_id = code and u.id = user_id and u.is_active is not false;
  if not found then
    return json_build_object('status', 'unknown_user');
  end if;
  if person.pin_code = '' then
    perform public.log_out(code);
    return json_build_object('status', 'no_pin');
  end if;
  if not private.may_try_pin(code, concat(user_id, pin)) then
    return json_build_object('status', 'too_many_tries');
  end if;
  if private.pin_matches(pin, person.pin_code) is not true then
    return json_build_object('status', 'wrong_pin');
  end if;
  perform private.uncount_pin(code);
  update public.tq_members m set login_user_id = user_id, user_id = log_in.user_id
  where m.workspace_id = code and m.device_id = auth.uid();
  return json_build_object('status', 'accepted', 'user_id', user_id);
end $$;

-- The device says who works on it. Without a PIN nobody gets out of a viewer's account or back in after a removal.
-- False when the device isn't that user's now: the account may still be on its way here.
create or replace function public.work_as(code text, user_id uuid) returns boolean
language sql volatile security definer set search_path = '' as $$
  update public.tq_members m set user_id = work_as.user_id
  where m.workspace_id = code and m.device_id = auth.uid() and m.user_id is distinct from work_as.user_id
    and exists (select from public.tq_users u
      where u.workspace_id = code and u.id = work_as.user_id and u.is_active is not false
        and (u.role = 'viewer' or m.login_user_id = u.id or (u.pin_code = '' and u.name = m.removed_name)
          or code in (select private.editable_workspaces())));
  select exists (select from public.tq_members m
    where m.workspace_id = code and m.device_id = auth.uid() and m.user_id = work_as.user_id)
$$;

create or replace function public.log_out(code text) returns void
language sql volatile security definer set search_path = '' as $$
  update public.tq_members set login_user_id = null
  where workspace_id = code and device_id = auth.uid() and login_user_id is not null
$$;

create or replace function public.is_workspace_owner(code text) returns boolean
language sql stable security definer set search_path = '' as $$
  select private.is_owner(code)
$$;

-- A new device's workspace is created before its firm has a name. It gets one once, and the answer is the name
-- that counts.
create or replace function public.name_workspace(code text, new_name text) returns text
language plpgsql volatile security definer set search_path = '' as $$
begin
  if not private.is_owner(code) then
    raise exception 'only an owner device can name the workspace' using errcode = '42501';
  end if;
  perform private.check_length('workspace name', new_name, 1000);
  update public.tq_workspaces w set workspace_name = trim(new_name), updated_at = now()
  where w.workspace_id = code and w.workspace_name = '내 달력' and trim(new_name) <> '';
  return (select w.workspace_name from public.tq_workspaces w where w.workspace_id = code);
end $$;

-- Sets or removes (empty) the passcode. A new one ends the membership of every other device that is in the
-- workspace by the code or the old passcode alone.
create or replace function public.set_workspace_passcode(code text, new_passcode text) returns void
language plpgsql volatile security definer set search_path = '' as $$
begin
  if not private.holds_keys(code) then
    raise exception 'only an owner device can change the passcode' using errcode = '42501';
  end if;
  perform private.check_length('passcode', new_passcode, 1000);
  update private.passcodes p set passcode = coalesce(new_passcode, '')
  where p.workspace_id = code and p.passcode <> coalesce(new_passcode, '');
  if not found then
    return;
  end if;
  update public.tq_workspaces w set updated_at = now() where w.workspace_id = code;
  update public.tq_members m set ended_at = now(), login_user_id = null
  where m.workspace_id = code and m.ended_at is null and new_passcode <> ''
    and m.device_id <> auth.uid() and not private.is_proven_owner(m);
end $$;

-- The present passcode, for the owner's settings and invitations; null for everybody else.
create or replace function public.workspace_passcode(code text) returns text
language sql stable security definer set search_path = '' as $$
  select p.passcode from private.passcodes p where p.workspace_id = code and private.is_owner(code)
$$;

-- For drawing a free code. Limited, because a code without a passcode opens the workspace.
create or replace function public.workspace_exists(code text) returns boolean
language plpgsql volatile security definer set search_path = '' as $$
begin
  perform private.check_length('workspace code', code, 120);
  if not private.may_try_code(code) then
    raise exception 'too many codes looked up, wait five minutes' using errcode = 'PT429';
  end if;
  return exists (select from public.tq_workspaces w where w.workspace_id = code);
end $$;

-- Counts a member's reloads; null for everybody else. A device that remembers a visit which this database
-- doesn't, as after a restore from a backup, becomes a new visitor, and so learns that rows may be missing.
create or replace function public.visit_workspace(code text, visitor uuid default null, visits bigint default 0)
returns json
language plpgsql volatile security definer set search_path = '' as $$
#variable_conflict use_variable
declare
  seen private.visitors;
begin
  if not private.is_member(code) then
    return null;
  end if;
  update private.visitors v set visits = v.visits + 1
  where v.id = visitor and v.workspace_id = code and v.visits >= visits
  returning v.* into seen;
  if not found then
    insert into private.visitors as v (workspace_id) values (code) returning v.* into seen;
  end if;
  return json_build_object('visitor', seen.id, 'visits', seen.visits, 'is_owner', private.is_owner(code));
end $$;

create or replace function public.leave_workspace(code text) returns void
language sql volatile security definer set search_path = '' as $$
  update public.tq_members set ended_at = now(), login_user_id = null
  where workspace_id = code and device_id = auth.uid() and ended_at is null
$$;

-- Codes that no firm may take: the shared records lie under them, or rows written without a workspace.
insert into public.tq_workspaces (workspace_id, workspace_name)
select code, '예약됨'
from unnest(array['__pelmo_lounge_v1__', 'pv_mesuro', 'direct_note', 'default', 'global', 'my-desk']) as code
on conflict do nothing;
insert into private.passcodes
select workspace_id, gen_random_uuid()::text from public.tq_workspaces
on conflict do nothing;

-- ─── The firm's records ────────────────────────────────────────────────────────────────────────────────

-- Each table gets its primary key, (workspace_id, id), in the loop that follows them.

create table if not exists public.tq_users (
  id uuid not null default gen_random_uuid(),
  workspace_id text not null default 'default',
  name text not null,
  email text default '',
  pin_code text not null default '',
  role text not null default 'staff',
  department text default '일반',
  color text default '#3b82f6',
  morning_mail_enabled boolean default true,
  morning_mail_time text default '08:30',
  pre_alert_mail_enabled boolean default true,
  is_active boolean default true,
  created_at timestamptz default now(),
  updated_at timestamptz default now()
);

create table if not exists public.tq_events (
  id uuid not null default gen_random_uuid(),
  workspace_id text not null default 'default',
  title text not null,
  description text default '',
  scope text not null default 'shared',
  category text default '📌 중요업무',
  color text default '#3b82f6',
  start_date date not null,
  end_date date not null,
  start_time text default '09:00',
  end_time text default '10:00',
  all_day boolean default false,
  owner_id uuid,
  owner_name text default '',
  attendees jsonb default '[]',
  recurrence_type text not null default 'none',
  recurrence_interval integer default 1,
  recurrence_days jsonb default '[]',
  recurrence_until date,
  excluded_dates jsonb default '[]',
  alert_minutes_before jsonb default '[30]',
  email_alert_enabled boolean default true,
  pc_alert_enabled boolean default true,
  is_deleted boolean default false,
  created_at timestamptz default now(),
  updated_at timestamptz default now(),
  is_done boolean,
  is_starred boolean,
  show_dday boolean,
  location text,
  contact_phone text,
  client_name text,
  amount numeric,
  payment_status text,
  work_folder text,
  subtasks jsonb,
  attached_image text,
  attached_images jsonb,
  image_data text,
  reminder_minutes jsonb,
  email_alert boolean,
  paid_amount numeric,
  expense_amount numeric,
  tax_invoice_status text,
  payment_method text,
  vat_included boolean,
  paid_at text,
  quote_data jsonb
);

-- Post-its, chat and direct messages, shared settings.
create table if not exists public.tq_memos (
  id text not null default gen_random_uuid()::text,
  workspace_id text not null default 'default',
  scope text not null default 'work',
  title text default '',
  content text default '',
  owner_id uuid,
  owner_name text default '관리자',
  color text default '#fef08a',
  image_data text default '',
  is_pinned boolean default false,
  is_done boolean default false,
  is_deleted boolean default false,
  custom_height numeric,
  created_at timestamptz default now(),
  updated_at timestamptz default now()
);

create table if not exists public.tq_clients (
  id text not null default gen_random_uuid()::text,
  workspace_id text not null default 'default',
  client_name text,
  manager_name text,
  contact_phone text,
  email text,
  biz_number text,
  location text,
  grade text,
  memo text,
  work_folder text,
  updated_at timestamptz default now()
);

-- `next_retry_at` and `sent_at` are the page's own texts: it compares them as texts, and they may be empty.
create table if not exists public.tq_email_logs (
  id text not null default gen_random_uuid()::text,
  workspace_id text not null default 'default',
  dedupe_key text,
  mail_type text,
  recipient_user_id text,
  recipient_name text,
  recipient_email text,
  subject text,
  body_html text,
  event_id text,
  target_date text,
  status text default 'pending',
  attempt_count integer default 0,
  max_attempts integer default 3,
  next_retry_at text,
  last_error text,
  sent_at text,
  created_at timestamptz default now(),
  updated_at timestamptz default now()
);
create index if not exists tq_email_logs_key on public.tq_email_logs (workspace_id, dedupe_key);

create table if not exists public.tq_backups (
  id uuid not null default gen_random_uuid(),
  workspace_id text not null default 'default',
  backup_label text,
  created_by text,
  events_count integer,
  users_count integer,
  snapshot_data jsonb,
  created_at timestamptz default now()
);

-- The firm's change history, and by their `target_type` the records that firms share with each other and
-- the maker's notices. `author_id` is the device that wrote the row; the maker's rows have none.
create table if not exists public.tq_audit_logs (
  id text not null default gen_random_uuid()::text,
  workspace_id text not null default 'default',
  actor_id text,
  actor_name text,
  action_type text,
  target_type text,
  target_id text,
  target_title text,
  before_data jsonb,
  after_data jsonb,
  created_at timestamptz default now(),
  author_id uuid
);
create index if not exists tq_audit_logs_type on public.tq_audit_logs (target_type, created_at desc);

-- A row stays in its workspace: writing it again under another code is refused, also to a device that is a
-- member of both.
create or replace function private.keep_workspace() returns trigger
language plpgsql set search_path = '' as $$
begin
  if new.workspace_id <> old.workspace_id then
    raise exception 'row "%" belongs to another workspace', old.id using errcode = '42501';
  end if;
  return new;
end $$;

-- A change feed can't apply row-level security to a deleted row, and would send its key, with the firm's code
-- in it, to every listener. So deletions aren't published; they are announced as inserts into this table.
create table if not exists public.tq_deletions (
  id uuid primary key default gen_random_uuid(),
  workspace_id text not null,
  table_name text not null,
  row_ids jsonb not null,
  created_at timestamptz not null default now()
);
create index if not exists tq_deletions_age on public.tq_deletions (created_at);

create or replace function private.announce_deletions() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.tq_deletions where created_at < now() - interval '1 hour';
  insert into public.tq_deletions (workspace_id, table_name, row_ids)
  select workspace_id, tg_table_name, jsonb_agg(id) from deleted group by workspace_id;
  return null;
end $$;

do $$
declare
  t text;
  is_mine constant text := 'workspace_id = any (array(select private.my_workspaces()))';
  is_owned constant text := 'workspace_id = any (array(select private.owned_workspaces()))';
begin
  foreach t in array array['tq_users', 'tq_events', 'tq_memos', 'tq_clients', 'tq_email_logs', 'tq_backups',
    'tq_audit_logs']
  loop
    -- An id is unique within its workspace only: no firm can take, or probe for, another firm's ids.
    if not exists (
      select from pg_index where indrelid = format('public.%I', t)::regclass and indisprimary and indnkeyatts = 2
    ) then
      execute format('alter table public.%I drop constraint if exists %I, add primary key (workspace_id, id)',
        t, t || '_pkey');
    end if;
    execute format('create index if not exists %I on public.%I (workspace_id, %s desc)',
      t || '_workspace', t, case t when 'tq_clients' then 'updated_at' else 'created_at' end);
    execute format('alter table public.%I enable row level security', t);
    execute format('revoke all on public.%I from anon, authenticated', t);
    execute format('grant select, insert, update, delete on public.%I to authenticated', t);
    execute format('grant all on public.%I to service_role', t);
    execute format('
      drop policy if exists "members" on public.%1$I;
      drop policy if exists "read" on public.%1$I;
      drop policy if exists "add" on public.%1$I;
      drop policy if exists "change" on public.%1$I;
      drop policy if exists "delete" on public.%1$I;
      create policy "read" on public.%1$I for select to authenticated using (%5$s);
      create policy "add" on public.%1$I for insert to authenticated with check (%2$s);
      create policy "change" on public.%1$I for update to authenticated using (%3$s);
      create policy "delete" on public.%1$I for delete to authenticated using (%4$s)',
      t, is_mine,
      case when t in ('tq_backups', 'tq_audit_logs') then is_owned else is_mine end,
      case when t in ('tq_backups', 'tq_audit_logs', 'tq_users') then is_owned else is_mine end,
      case when t = 'tq_backups' then is_owned else is_mine end);
    if t <> 'tq_audit_logs' then
      execute format('create or replace trigger keep_workspace before update on public.%I
        for each row execute function private.keep_workspace()', t);
    end if;
    if t not in ('tq_backups', 'tq_audit_logs') then
      execute format('create or replace trigger announce_deletions after delete on public.%I
        referencing old table as deleted for each statement execute function private.announce_deletions()', t);
    end if;
  end loop;
end $$;
drop function if exists private.free_settings_id() cascade;

-- The firm's profile holds the bank account that its customers pay into, and a rule list makes the owner's PC
-- mail ledgers: both take the finance right.
drop policy if exists "add profile" on public.tq_memos;
create policy "add profile" on public.tq_memos as restrictive for insert to authenticated
  with check (scope <> 'supplier_cfg' or workspace_id = any (array(select private.finance_workspaces())));
drop policy if exists "change profile" on public.tq_memos;
create policy "change profile" on public.tq_memos as restrictive for update to authenticated
  using (scope <> 'supplier_cfg' or workspace_id = any (array(select private.finance_workspaces())));
drop policy if exists "delete profile" on public.tq_memos;
create policy "delete profile" on public.tq_memos as restrictive for delete to authenticated
  using (scope <> 'supplier_cfg' or workspace_id = any (array(select private.finance_workspaces())));
drop policy if exists "add mail rules" on public.tq_audit_logs;
create policy "add mail rules" on public.tq_audit_logs as restrictive for insert to authenticated
  with check (action_type is distinct from 'PSM_AUTO_EMAIL_SCHEDULES'
    or workspace_id = any (array(select private.finance_workspaces())));
drop policy if exists "change mail rules" on public.tq_audit_logs;
create policy "change mail rules" on public.tq_audit_logs as restrictive for update to authenticated
  using (action_type is distinct from 'PSM_AUTO_EMAIL_SCHEDULES'
    or workspace_id = any (array(select private.finance_workspaces())));

-- A viewer reads, and keeps his own personal events. Whoever was removed changes nothing.
create or replace function private.own_events() returns setof uuid
language sql stable security definer set search_path = '' as $$
  select user_id from public.tq_members
  where device_id = (select auth.uid()) and workspace_id in (select private.present_workspaces())
$$;
do $$
declare
  rule record;
begin
  for rule in
    select * from (values
      ('tq_events', 'workspace_id = any (array(select private.editable_workspaces()))
        or (scope = ''personal'' and workspace_id = any (array(select private.present_workspaces()))
          and (owner_id is null or owner_id = any (array(select private.own_events()))))'),
      ('tq_clients', 'workspace_id = any (array(select private.editable_workspaces()))'),
      ('tq_memos', 'workspace_id = any (array(select private.present_workspaces()))
        and (scope <> ''client_card'' or workspace_id = any (array(select private.editable_workspaces())))'),
      ('tq_email_logs', 'workspace_id = any (array(select private.present_workspaces()))'),
      ('tq_backups', 'workspace_id = any (array(select private.present_workspaces()))')
    ) as rules (table_name, may_change)
  loop
    execute format('
      drop policy if exists "members add" on public.%1$I;
      drop policy if exists "members change" on public.%1$I;
      drop policy if exists "members delete" on public.%1$I;
      create policy "members add" on public.%1$I as restrictive for insert to authenticated with check (%2$s);
      create policy "members change" on public.%1$I as restrictive for update to authenticated using (%2$s);
      create policy "members delete" on public.%1$I as restrictive for delete to authenticated using (%2$s)',
      rule.table_name, rule.may_change);
  end loop;
end $$;
-- Among them are the firm's AI keys. Counters of use and the community's records aren't the firm's.
drop policy if exists "members add" on public.tq_audit_logs;
create policy "members add" on public.tq_audit_logs as restrictive for insert to authenticated
  with check (target_type = 'member_usage_stats' or workspace_id = '__pelmo_lounge_v1__'
    or workspace_id = any (array(select private.present_workspaces())));
drop policy if exists "remove administrators" on public.tq_users;
create policy "remove administrators" on public.tq_users as restrictive for delete to authenticated
  using (role <> 'admin' or workspace_id = any (array(select private.key_workspaces())));

-- A device that is no owner adds staff members and viewers and edits their profiles while they have no PIN. A
-- profile with a PIN, and a manager's, takes that user's login; roles, deactivation and administrators take an owner.
create or replace function private.guard_users() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if auth.uid() is null then
    return new;
  end if;
  if tg_op = 'INSERT' then
    -- An upsert of an existing row comes here again as an update.
    perform from public.tq_users u where u.workspace_id = new.workspace_id and u.id = new.id
      and private.is_member(new.workspace_id) for key share;
    if found then
      return new;
    end if;
  end if;
  if private.holds_keys(new.workspace_id) then
    -- The first PIN ends ownership by passcode, but not for the device that has just chosen that PIN.
    if new.role = 'admin' and new.pin_code <> '' and not private.has_admin_pin(new.workspace_id) then
      update public.tq_members set gave_admin_pin = true, pin_user_id = new.id
      where workspace_id = new.workspace_id and device_id = auth.uid();
    end if;
    return new;
  end if;
  if private.is_owner(new.workspace_id) then
    if new.role = 'admin' and new.pin_code <> '' then
      raise exception 'the first PIN of an administrator is the founder''s to set' using errcode = '42501';
    end if;
    if tg_op = 'UPDATE' and old.role = 'admin' and (new.role <> 'admin' or new.is_active is false) then
      raise exception 'only the founder can remove an administrator who has no PIN' using errcode = '42501';
    end if;
    return new;
  end if;
  if not new.workspace_id = any (array(select private.present_workspaces())) then
    raise exception 'this device''s user was removed' using errcode = '42501';
  end if;
  if tg_op = 'INSERT' and new.role in ('staff', 'viewer') then
    return new;
  end if;
  if tg_op = 'UPDATE' and (new.id, new.role, new.is_active is false) = (old.id, old.role, old.is_active is false)
    and ((old.role in ('staff', 'viewer') and old.pin_code = '') or exists (
      select from public.tq_members m
      where m.workspace_id = old.workspace_id and m.device_id = auth.uid() and m.login_user_id = old.id
    ))
  then
    -- Whoever has just chosen the PIN needn't enter it for the next change.
    if old.pin_code = '' and new.pin_code <> '' then
      update public.tq_members set login_user_id = new.id
      where workspace_id = new.workspace_id and device_id = auth.uid();
    end if;
    return new;
  end if;
  raise exception 'only an owner device can make this change to a user' using errcode = '42501';
end $$;
create or replace trigger guard_users before insert or update on public.tq_users
  for each row execute function private.guard_users();

-- A login stands for the PIN and the role that the user had then. It ends when the user becomes an
-- administrator, and on the other devices when the PIN changes. With an administrator's PIN, or with himself, goes the
-- ownership of the devices that had it from him; the founder's device stays an owner.
create or replace function private.end_logins() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  was_admin constant boolean := tg_op <> 'INSERT' and old.role = 'admin' and old.is_active is not false;
  is_admin constant boolean := tg_op <> 'DELETE' and new.role = 'admin' and new.is_active is not false;
  -- An old PIN in clear that is only hashed now is still the same.
  has_new_pin constant boolean := tg_op = 'UPDATE' and new.pin_code <> old.pin_code
    and not coalesce(old.pin_code not like '$2_$%' and private.pin_matches(old.pin_code, new.pin_code), false);
begin
  if tg_op = 'INSERT' or (is_admin and old.role <> 'admin') or has_new_pin then
    update public.tq_members set login_user_id = null
    where workspace_id = new.workspace_id and login_user_id = new.id and device_id is distinct from auth.uid();
  end if;
  if was_admin and has_new_pin then
    update public.tq_members set gave_admin_pin = false
    where workspace_id = old.workspace_id and gave_admin_pin and coalesce(pin_user_id, old.id) = old.id
      and device_id is distinct from auth.uid();
  end if;
  if tg_op = 'DELETE' or (tg_op = 'UPDATE' and new.is_active is false) then
    update public.tq_members m set removed_name = old.name
    where m.workspace_id = old.workspace_id and m.user_id = old.id;
  end if;
  if was_admin and not is_admin then
    update public.tq_members m set gave_admin_pin = false, login_user_id = null, role = 'staff'
    where m.workspace_id = old.workspace_id and not m.is_founder and m.device_id is distinct from auth.uid()
      and old.id in (m.pin_user_id, m.login_user_id, private.user_of(m));
  end if;
  return null;
end $$;
create or replace trigger end_logins after insert or update or delete on public.tq_users
  for each row execute function private.end_logins();

-- ─── Sync ──────────────────────────────────────────────────────────────────────────────────────────────

-- The page computes the same two numbers (src/core/sync/merge/checksums.ts). The first depends on the last four
-- characters of the id and also picks the row's bucket. No `set search_path`, which would prevent inlining.
create or replace function private.id_number(id text) returns bigint
language sql immutable parallel safe as $$
  select ((ascii(right(id, 4))::bigint * 131 + ascii(right(id, 3))) * 131 + ascii(right(id, 2))) * 131
    + ascii(right(id, 1))
$$;
create or replace function private.row_checksum(id text, updated_at timestamptz) returns bigint
language sql stable parallel safe as $$
  select private.id_number(id) + case when isfinite(updated_at)
    then round(date_part('epoch', updated_at) * 1000000)::bigint % 999999937 else 0 end
$$;

-- Rows of the audit table that are no entries of the firm's history (src/core/sync/merge/tables.ts has the same list).
create or replace function private.is_history(target_type text) returns boolean
language sql immutable parallel safe as $$
  select target_type not in ('gemini_ai_usage', 'multi_ai_key', 'ocr_ai_key', 'member_usage_stats',
    'admin_direct_note', 'admin_note_reply', 'app_update_popup_config')
$$;

-- One number for each table, so that a device that is up to date downloads nothing else. Of the logs a device
-- holds the newest 200 rows.
create or replace function public.table_checksums(code text) returns json
language sql stable set search_path = '' as $$
  select json_build_object(
    'tq_users', (select coalesce(sum(private.row_checksum(id::text, updated_at)), 0)
      from public.tq_users where workspace_id = code),
    'tq_events', (select coalesce(sum(private.row_checksum(id::text, updated_at)), 0)
      from public.tq_events where workspace_id = code),
    'tq_memos', (select coalesce(sum(private.row_checksum(id, updated_at)), 0)
      from public.tq_memos where workspace_id = code),
    'tq_clients', (select coalesce(sum(private.row_checksum(id, updated_at)), 0)
      from public.tq_clients where workspace_id = code),
    'tq_email_logs', (select coalesce(sum(private.row_checksum(id, updated_at)), 0) from (
      select id, updated_at from public.tq_email_logs where workspace_id = code
      order by created_at desc, id limit 200) newest),
    'tq_audit_logs', (select coalesce(sum(private.row_checksum(id, null)), 0) from (
      select id from public.tq_audit_logs
      where workspace_id = code and private.is_history(target_type)
      order by created_at desc, id limit 200) newest)
  )
$$;

-- Takes the device's checksum for each bucket of a table. Returns the buckets that differ and the id and
-- version of every row in them, all from one snapshot.
create or replace function public.differing_versions(code text, target text, checksums jsonb) returns json
language plpgsql stable set search_path = '' as $$
declare
  answer json;
begin
  if target <> all (array['tq_users', 'tq_events', 'tq_memos', 'tq_clients']) then
    raise exception 'no table "%" to compare', target using errcode = '42P01';
  end if;
  if jsonb_array_length(checksums) not between 1 and 1024 then
    raise exception 'between 1 and 1024 checksums are needed' using errcode = '22023';
  end if;
  execute format('
    with versions as materialized (
      select id::text, updated_at, (private.id_number(id::text) %% jsonb_array_length($2))::integer as bucket
      from public.%I where workspace_id = $1
    ), differing as materialized (
      select bucket from generate_series(0, jsonb_array_length($2) - 1) bucket
      left join (select bucket, sum(private.row_checksum(id, updated_at)) from versions group by 1) own using (bucket)
      where coalesce(own.sum, 0) is distinct from ($2 ->> bucket)::numeric
    )
    select json_build_object(
      ''buckets'', (select coalesce(json_agg(bucket), ''[]'') from differing),
      ''versions'', (select coalesce(json_agg(json_build_array(id, updated_at)), ''[]'')
        from versions where bucket in (select bucket from differing)))', target)
  into answer using code, checksums;
  return answer;
end $$;

-- Writes rows that a device has changed, each only in the place of the version that the change was made from
-- (`stands_on`, its time of change; none for a new row): two devices that change a row in the same moment
-- can't undo each other's change. Gives the ids of the rows that were taken.
create or replace function public.push_rows(target text, changes jsonb) returns jsonb
language plpgsql volatile set search_path = '' as $$
declare
  change jsonb;
  names text;
  written integer;
  taken jsonb := '[]';
begin
  if target <> all (array['tq_users', 'tq_events', 'tq_memos', 'tq_clients', 'tq_email_logs', 'tq_audit_logs'])
  then
    raise exception 'no table "%" to push to', target using errcode = '42P01';
  end if;
  for change in select jsonb_array_elements(changes) loop
    select string_agg(format('%I', key), ', ') into names from jsonb_object_keys(change -> 'row') as key;
    written := 0;
    if change ->> 'stands_on' is not null then
      execute format(
        'update public.%1$I t set (%2$s) = (select %2$s from jsonb_populate_record(null::public.%1$I, $1))
         where t.workspace_id = $1 ->> ''workspace_id'' and t.updated_at = $2
           and t.id = (select id from jsonb_populate_record(null::public.%1$I, $1))', target, names)
      using change -> 'row', (change ->> 'stands_on')::timestamptz;
      get diagnostics written = row_count;
    end if;
    -- New, or deleted for good by somebody who didn't know of the change: what a user has entered stays. Of a
    -- message only its readers change, and they bring none back (`stays_deleted`).
    if written = 0 and change ->> 'stays_deleted' is distinct from 'true' then
      execute format(
        'insert into public.%1$I (%2$s) select %2$s from jsonb_populate_record(null::public.%1$I, $1)
         on conflict (workspace_id, id) do nothing', target, names)
      using change -> 'row';
      get diagnostics written = row_count;
    end if;
    if written = 1 then
      taken := taken || (change #> '{row,id}');
    end if;
  end loop;
  return taken;
end $$;

-- Takes a mail for one attempt: true for one device only. `seen` is the version on which the device decided to
-- send; once the row has changed, that decision is void. A claim runs out after ten minutes, in case its device
-- died. When two devices queued the same key, the row that was claimed first is the only one that ever goes out.
drop function if exists public.claim_email_log(text);
drop function if exists public.claim_email_log(text, text);
create or replace function public.claim_email_log(log_id text, code text default null, seen timestamptz default null)
returns boolean language plpgsql volatile set search_path = '' as $$
declare
  mail public.tq_email_logs;
begin
  select * into mail from public.tq_email_logs where id = log_id and workspace_id = coalesce(code, workspace_id);
  perform pg_advisory_xact_lock(hashtextextended(mail.workspace_id || ' ' || mail.dedupe_key, 0));
  update public.tq_email_logs own
  -- A version only grows, also after one from a fast clock.
  set status = 'sending', updated_at = greatest(now(), own.updated_at + interval '1 millisecond')
  where own.workspace_id = mail.workspace_id and own.id = log_id and (seen is null or own.updated_at = seen)
    and (own.status in ('pending', 'failed')
      or own.status = 'sending' and own.updated_at < now() - interval '10 minutes')
    and not exists (
      select from public.tq_email_logs other
      where other.workspace_id = mail.workspace_id and other.dedupe_key = mail.dedupe_key and other.id <> log_id
        and (other.status in ('sending', 'sent')
          or own.status = 'pending' and own.attempt_count = 0 and (other.status = 'failed' or other.attempt_count > 0))
    );
  return found;
end $$;

-- ─── Records that all firms share ──────────────────────────────────────────────────────────────────────

create table if not exists public.tq_app_releases (
  id text primary key,
  version text not null,
  release_notes text,
  is_mandatory boolean default false,
  published_at timestamptz default now(),
  bundle_url text,
  files_json jsonb,
  signature text
);

create table if not exists public.tq_ad_banners (
  id text primary key default gen_random_uuid()::text,
  is_active boolean default true,
  target_product text default 'all',
  start_date text,
  end_date text,
  ad_tier text,
  sort_order integer default 10,
  rotate_seconds integer default 10,
  title text,
  subtitle text,
  image_url text,
  layout_type text,
  badge_text text,
  tone_style text,
  transition_effect text,
  link_url text,
  style_config jsonb
);

-- In a table of their own: every device follows the changes of the banners, and would hear of each count.
create table if not exists public.tq_ad_metrics (
  banner_id text primary key references public.tq_ad_banners on delete cascade,
  impressions bigint not null default 0,
  clicks bigint not null default 0
);
alter table public.tq_ad_banners drop column if exists impressions, drop column if exists clicks;

create or replace function public.increment_tq_ad_metric(p_id text, p_metric text) returns void
language sql volatile security definer set search_path = '' as $$
  insert into public.tq_ad_metrics as m (banner_id, impressions, clicks)
  select id, (p_metric = 'impression')::integer, (p_metric = 'click')::integer
  from public.tq_ad_banners where id = p_id and p_metric in ('impression', 'click')
  on conflict (banner_id) do update
  set impressions = m.impressions + excluded.impressions, clicks = m.clicks + excluded.clicks
$$;

-- The firm that a personal note of the maker is for. What a firm answers to a note that all have got is a row
-- of its own workspace, of the type `admin_note_reply`, so that nobody else reads it.
create or replace function private.addressee(note jsonb, filed_under text) returns text
language sql immutable parallel safe as $$
  select coalesce(nullif(note ->> 'target_workspace_id', ''), filed_under)
$$;

-- Writes down who wrote a row. A member's answer to a note of the maker adds the receipt and leaves the
-- note as it was.
create or replace function private.stamp_author() returns trigger
language plpgsql set search_path = '' as $$
declare
  answer public.tq_audit_logs := new;
  replies jsonb;
begin
  if tg_op = 'INSERT' then
    new.author_id := auth.uid();
  elsif old.author_id is null and auth.uid() is not null
    and old.target_type not in ('multi_ai_key', 'ocr_ai_key') and old.workspace_id <> '__pelmo_lounge_v1__'
  then
    new := old;
    new.action_type := answer.action_type;
    new.after_data := old.after_data || coalesce((
      select jsonb_object_agg(key, value) from jsonb_each(answer.after_data)
      where key in ('read_at', 'read_by', 'reply_text', 'replied_at', 'replies')
    ), '{}');
    -- Of two who answer at the same time, each sends a list without the other's reply.
    select jsonb_agg(reply order by reply ->> 'at') into replies from (
      select jsonb_path_query(old.after_data, '$.replies[*]')
      union select jsonb_path_query(answer.after_data, '$.replies[*]')
    ) as each (reply);
    if replies is not null then
      new.action_type := 'replied';
      new.after_data := new.after_data || jsonb_build_object('replies', replies,
        'reply_text', replies -> -1 -> 'text', 'replied_at', replies -> -1 -> 'at');
    end if;
  else
    new.author_id := old.author_id;
  end if;
  return new;
end $$;
create or replace trigger stamp_author before insert or update on public.tq_audit_logs
  for each row execute function private.stamp_author();

-- A device that releases an AI key adds an entry with an empty one. The key must not stay readable in the
-- firm's earlier entries.
create or replace function private.blank_released_key() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.tq_audit_logs set after_data = after_data || '{"key": ""}'
  where workspace_id = new.workspace_id and target_type = new.target_type and after_data ->> 'key' <> ''
    and after_data ->> 'provider' is not distinct from new.after_data ->> 'provider';
  return null;
end $$;
create or replace trigger blank_released_key after insert on public.tq_audit_logs
  for each row when (new.target_type in ('multi_ai_key', 'ocr_ai_key') and new.after_data ->> 'key' = '')
  execute function private.blank_released_key();

-- Records that members of all firms write for each other: sites, posts, comments. Their readers are strangers.
create table if not exists private.community_likes (
  post_id text not null,
  device_id uuid not null,
  primary key (post_id, device_id)
);

create or replace function private.is_removed(record public.tq_audit_logs) returns boolean
language sql immutable set search_path = '' as $$
  select coalesce(record.action_type like '%\_DELETE' or record.after_data ->> 'isDeleted' = 'true'
    or record.after_data ->> 'visibility' = 'private', false)
$$;

create or replace function private.guard_community() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  pictures constant integer := case
    when new.target_type = 'pelmo_gallery' then 6
    when new.target_type in ('pelmo_lounge', 'pelmo_trade') then 4
    else 0
  end;
begin
  -- The operator's own posts have whatever form he gives them.
  if auth.uid() is null or (tg_op = 'UPDATE' and old.author_id is null) then
    return new;
  end if;
  -- A post is known by the id of its row. With another one it could stand in the place of somebody's post.
  if new.target_type is null
    or new.target_type <> all (array['pelmo_site', 'pelmo_lounge', 'pelmo_gallery', 'pelmo_trade', 'pelmo_jobs',
      'pelmo_comment'])
    or new.id !~ '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$'
    or (new.target_type <> 'pelmo_comment' and new.target_id is distinct from new.id)
    or jsonb_typeof(new.after_data) is distinct from 'object'
  then
    raise exception 'this is no record of the community' using errcode = '42501';
  end if;
  -- A picture that can't be uploaded travels in its record.
  if octet_length(new::text) > 30000 + pictures * 170000 then
    raise exception 'the record is larger than its pictures need' using errcode = '22001';
  end if;
  new.created_at := case when tg_op = 'UPDATE' then old.created_at else least(new.created_at, now()) end;
  if private.is_removed(new) then
    -- What its author has taken back is no longer anybody's to read.
    new.actor_name := null;
    new.target_title := null;
    new.before_data := null;
    new.after_data := '{"isDeleted": true}';
  elsif new.target_type in ('pelmo_lounge', 'pelmo_gallery') then
    new.after_data := new.after_data || jsonb_build_object('likes',
      1 + (select count(*) from private.community_likes l where l.post_id = new.id));
  end if;
  return new;
end $$;
create or replace trigger guard_community_insert before insert on public.tq_audit_logs
  for each row when (new.workspace_id = '__pelmo_lounge_v1__') execute function private.guard_community();
create or replace trigger guard_community_update before update on public.tq_audit_logs
  for each row when (new.workspace_id = '__pelmo_lounge_v1__') execute function private.guard_community();

-- Likes a post or takes the like back, once for each device. Gives the post's count, and null when the post is
-- gone.
create or replace function public.like_community_post(post_id text, is_liked boolean) returns integer
language plpgsql volatile security definer set search_path = '' as $$
#variable_conflict use_variable
declare
  post public.tq_audit_logs;
  likes integer;
begin
  select p.* into post from public.tq_audit_logs p
  where p.workspace_id = '__pelmo_lounge_v1__' and p.id = post_id
    and p.target_type in ('pelmo_lounge', 'pelmo_gallery')
  for update;
  if not found or private.is_removed(post) then
    return null;
  end if;
  if is_liked then
    insert into private.community_likes values (post_id, auth.uid()) on conflict do nothing;
  else
    delete from private.community_likes l where l.post_id = post_id and l.device_id = auth.uid();
  end if;
  update public.tq_audit_logs p set after_data = p.after_data || jsonb_build_object('likes',
    1 + (select count(*) from private.community_likes l where l.post_id = post.id))
  where p.workspace_id = post.workspace_id and p.id = post.id
  returning (p.after_data ->> 'likes')::integer into likes;
  return likes;
end $$;

-- Every program shows the maker's notices, from whatever workspace they come.
drop policy if exists "only the maker speaks as the maker" on public.tq_audit_logs;
create policy "only the maker speaks as the maker" on public.tq_audit_logs as restrictive to authenticated
  using (true)
  with check (author_id is null
    or coalesce(target_type, '') not in ('admin_direct_note', 'app_update_popup_config'));
-- A note that was filed under one firm and addressed to another is the other one's.
drop policy if exists "a note belongs to its firm" on public.tq_audit_logs;
create policy "a note belongs to its firm" on public.tq_audit_logs as restrictive for select to authenticated
  using (target_type is distinct from 'admin_direct_note' or target_id like 'broadcast:%'
    or private.addressee(after_data, workspace_id) = any (array(select private.my_workspaces())));
drop policy if exists "community is read by all" on public.tq_audit_logs;
create policy "community is read by all" on public.tq_audit_logs for select to authenticated
  using (workspace_id = '__pelmo_lounge_v1__');
drop policy if exists "community is written by its authors" on public.tq_audit_logs;
create policy "community is written by its authors" on public.tq_audit_logs for insert to authenticated
  with check (workspace_id = '__pelmo_lounge_v1__' and author_id = (select auth.uid()));
drop policy if exists "community is changed by its authors" on public.tq_audit_logs;
create policy "community is changed by its authors" on public.tq_audit_logs for update to authenticated
  using (workspace_id = '__pelmo_lounge_v1__' and author_id = (select auth.uid()));
-- A member's usage row is a counter that is updated in place, not an entry of the history.
drop policy if exists "usage counters" on public.tq_audit_logs;
create policy "usage counters" on public.tq_audit_logs for update to authenticated
  using (target_type = 'member_usage_stats' and workspace_id = any (array(select private.my_workspaces())));
drop policy if exists "notices of the maker" on public.tq_audit_logs;
create policy "notices of the maker" on public.tq_audit_logs for select to authenticated
  using (author_id is null and (
    target_type = 'app_update_popup_config'
    or (target_type = 'admin_direct_note' and (
      target_id like 'broadcast:%'
      or private.addressee(after_data, workspace_id) = any (array(select private.my_workspaces()))
    ))
  ));
drop policy if exists "answers to the maker" on public.tq_audit_logs;
create policy "answers to the maker" on public.tq_audit_logs for update to authenticated
  using (author_id is null and target_type = 'admin_direct_note' and coalesce(target_id, '') not like 'broadcast:%'
    and private.addressee(after_data, workspace_id) = any (array(select private.my_workspaces())));

do $$
declare
  t text;
begin
  foreach t in array array['tq_workspaces', 'tq_members', 'tq_deletions', 'tq_app_releases', 'tq_ad_banners'] loop
    execute format('alter table public.%I enable row level security', t);
    execute format('revoke all on public.%I from anon, authenticated', t);
    execute format('grant select on public.%I to authenticated', t);
    execute format('grant all on public.%I to service_role', t);
  end loop;
end $$;

-- For the maker alone.
alter table public.tq_ad_metrics enable row level security;
revoke all on public.tq_ad_metrics from anon, authenticated;
grant all on public.tq_ad_metrics to service_role;

drop policy if exists "members read" on public.tq_workspaces;
create policy "members read" on public.tq_workspaces for select to authenticated
  using (workspace_id = any (array(select private.my_workspaces())));
-- The maker's notice to the firm: a member may take it down.
drop policy if exists "members clear the notice" on public.tq_workspaces;
create policy "members clear the notice" on public.tq_workspaces for update to authenticated
  using (workspace_id = any (array(select private.my_workspaces()))) with check (direct_notice = '');
grant update (direct_notice) on public.tq_workspaces to authenticated;

drop policy if exists "members read" on public.tq_deletions;
create policy "members read" on public.tq_deletions for select to authenticated
  using (workspace_id = any (array(select private.my_workspaces())));

drop policy if exists "own memberships" on public.tq_members;
create policy "own memberships" on public.tq_members for select to authenticated
  using (device_id = (select auth.uid()));
drop policy if exists "read by all" on public.tq_app_releases;
create policy "read by all" on public.tq_app_releases for select to authenticated using (true);
drop policy if exists "read by all" on public.tq_ad_banners;
create policy "read by all" on public.tq_ad_banners for select to authenticated using (true);

-- ─── Functions: only signed-in devices, and only those made for them ───────────────────────────────────

revoke all on all functions in schema private from public, anon, authenticated;
-- Policies and the sync functions call these with the device's own rights.
grant execute on function private.my_workspaces(), private.owned_workspaces(), private.finance_workspaces(),
  private.key_workspaces(), private.present_workspaces(), private.editable_workspaces(), private.own_events(),
  private.my_folders(), private.id_number(text), private.row_checksum(text, timestamptz), private.is_history(text),
  private.addressee(jsonb, text) to authenticated;
do $$
declare
  f regprocedure;
begin
  for f in
    select p.oid::regprocedure from pg_proc p where p.pronamespace = 'public'::regnamespace and p.proname in
      ('open_workspace', 'name_workspace', 'set_workspace_passcode', 'workspace_passcode', 'workspace_exists',
       'leave_workspace', 'claim_ownership', 'log_in', 'log_out', 'work_as', 'is_workspace_owner', 'visit_workspace', 'table_checksums',
       'differing_versions', 'push_rows', 'claim_email_log', 'increment_tq_ad_metric',
       'like_community_post')
  loop
    execute format('revoke all on function %s from public, anon', f);
    execute format('grant execute on function %s to authenticated, service_role', f);
  end loop;
end $$;

-- ─── Files ─────────────────────────────────────────────────────────────────────────────────────────────

-- Whoever has a file's address can read it; the addresses hold a fingerprint of the content.
insert into storage.buckets (id, name, public) values ('cal-attachments', 'cal-attachments', true)
on conflict (id) do update set public = true;
-- Every device may put something here, so that it takes the community's small pictures and nothing else.
insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
values ('pelmo-lounge', 'pelmo-lounge', true, 1048576, array['image/webp', 'image/png', 'image/jpeg'])
on conflict (id) do update set public = true, file_size_limit = excluded.file_size_limit,
  allowed_mime_types = excluded.allowed_mime_types;

drop policy if exists "members keep their files" on storage.objects;
create policy "members keep their files" on storage.objects to authenticated
  using (bucket_id = 'cal-attachments' and (storage.foldername(name))[1] = 'velmar'
    and (storage.foldername(name))[2] = any (array(select private.my_folders())))
  with check (bucket_id = 'cal-attachments' and (storage.foldername(name))[1] = 'velmar'
    and (storage.foldername(name))[2] = any (array(select private.my_folders())));
drop policy if exists "community pictures" on storage.objects;
create policy "community pictures" on storage.objects for insert to authenticated
  with check (bucket_id = 'pelmo-lounge');
-- Removing a file takes the right to see its row as well.
drop policy if exists "authors see their pictures" on storage.objects;
create policy "authors see their pictures" on storage.objects for select to authenticated
  using (bucket_id = 'pelmo-lounge' and owner_id = (select auth.uid())::text);
drop policy if exists "authors remove their pictures" on storage.objects;
create policy "authors remove their pictures" on storage.objects for delete to authenticated
  using (bucket_id = 'pelmo-lounge' and owner_id = (select auth.uid())::text);

-- ─── Live changes and messages between the devices ─────────────────────────────────────────────────────

do $$
declare
  t text;
begin
  if not exists (select from pg_publication where pubname = 'supabase_realtime') then
    create publication supabase_realtime;
  end if;
  -- See tq_deletions.
  alter publication supabase_realtime set (publish = 'insert, update');
  foreach t in array array['tq_workspaces', 'tq_members', 'tq_users', 'tq_events', 'tq_memos', 'tq_clients',
    'tq_email_logs', 'tq_audit_logs', 'tq_deletions', 'tq_app_releases', 'tq_ad_banners']
  loop
    if not exists (
      select from pg_publication_tables
      where pubname = 'supabase_realtime' and schemaname = 'public' and tablename = t
    ) then
      execute format('alter publication supabase_realtime add table public.%I', t);
    end if;
  end loop;
end $$;

-- The private channel `tq-realtime-` plus the code carries a workspace's messages and presence.
drop policy if exists "members listen" on realtime.messages;
create policy "members listen" on realtime.messages for select to authenticated
  using (extension in ('broadcast', 'presence') and (select realtime.topic()) = any (
    array(select 'tq-realtime-' || code from private.my_workspaces() as code)));
drop policy if exists "members speak" on realtime.messages;
create policy "members speak" on realtime.messages for insert to authenticated
  with check (extension in ('broadcast', 'presence') and (select realtime.topic()) = any (
    array(select 'tq-realtime-' || code from private.my_workspaces() as code)));

reset check_function_bodies;
