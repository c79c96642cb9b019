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

-- One row for each device in a workspace. What it may do is `private.device_role`'s to say, from these columns alone. A
-- membership that has ended keeps its row, so that the device hears of the end through its change feed.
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
  -- The only device that may set the first PIN of an administrator, and the passcode until then.
  add column if not exists is_founder boolean not null default false,
  -- For whom the device acts; null: it hasn't said yet.
  add column if not exists user_id uuid,
  -- That person's `pin_code` when his PIN was entered here. A new PIN ends the proof by itself.
  add column if not exists given_pin text,
  -- Which of the firm's passcodes was entered here last.
  add column if not exists passcode_version integer not null default 0;

update public.tq_members set is_founder = true where id in (
  select distinct on (m.workspace_id) m.id from public.tq_members m
  where m.role = 'owner' and not exists (
    select from public.tq_members other where other.workspace_id = m.workspace_id and other.is_founder)
  order by m.workspace_id, m.joined_at);

-- In clear, because an owner's devices show the present passcode and put it into invitations.
create table if not exists private.passcodes (
  workspace_id text primary key references public.tq_workspaces on delete cascade,
  passcode text not null
);
-- Grows with each new passcode; removing it begins none.
alter table private.passcodes add column if not exists version integer not null default 0;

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

drop function if exists private.has_admin_pin(text);
-- An administrator whose PIN only he knows. Until there is one, code and passcode are all that there is to ask for.
create or replace function private.has_admin_pin(code text, other_than uuid default null) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.tq_users u where u.workspace_id = code and u.role = 'admin'
    and u.is_active is not false and u.pin_code <> '' and u.id is distinct from other_than)
$$;

-- What a device may do: what the person for whom it acts may do now, as `guest`, `viewer`, `staff`, `manager` or
-- `admin`, and null when it is closed. A guest reads until the person's PIN is entered there.
create or replace function private.device_role(m public.tq_members) returns text
language sql stable security definer set search_path = '' as $$
  select case
    when m.ended_at is not null then null
    when m.user_id is null then case when is_open then 'admin' else 'staff' end
    when u.id is null then null
    when u.pin_code <> '' and m.given_pin is distinct from u.pin_code then 'guest'
    when u.role = 'viewer' then 'viewer'
    when u.role in ('admin', 'manager') and (u.pin_code <> '' or is_open) then u.role
    else 'staff'
  end
  from (select m.role = 'owner' and not private.has_admin_pin(m.workspace_id) as is_open) as firm
  left join public.tq_users u
    on u.workspace_id = m.workspace_id and u.id = m.user_id and u.is_active is not false
$$;

create or replace function private.reaches(role text, minimum text) returns boolean
language sql immutable parallel safe as $$
  select coalesce(array_position(array['guest', 'viewer', 'staff', 'manager', 'admin'], role)
    >= array_position(array['guest', 'viewer', 'staff', 'manager', 'admin'], minimum), false)
$$;

create or replace function private.own_role(code text) returns text
language sql stable security definer set search_path = '' as $$
  select private.device_role(m) from public.tq_members m where m.workspace_id = code and m.device_id = auth.uid()
$$;

-- Every rule asks this: the workspaces in which the calling device may do at least what such a person may.
create or replace function private.workspaces_as(minimum text) returns setof text
language sql stable security definer set search_path = '' as $$
  select m.workspace_id from public.tq_members m
  where m.device_id = (select auth.uid()) and m.ended_at is null
    and private.reaches(private.device_role(m), minimum)
$$;

-- The people for whom the calling device acts, each in his workspace: an id is unique there only.
create or replace function private.own_people() returns table (workspace_id text, user_id uuid)
language sql stable security definer set search_path = '' as $$
  select m.workspace_id, m.user_id from public.tq_members m
  where m.device_id = (select auth.uid()) and private.reaches(private.device_role(m), 'viewer')
$$;

create or replace function private.my_folders(minimum text) returns setof text
language sql stable security definer set search_path = '' as $$
  select folder from public.tq_workspaces where workspace_id in (select private.workspaces_as(minimum))
$$;

-- Who may lock others out: by the passcode, an administrator's PIN or his removal.
create or replace function private.holds_keys(code text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.tq_members m
    where m.workspace_id = code and m.device_id = auth.uid() and private.device_role(m) = 'admin'
      and (m.is_founder or private.has_admin_pin(code)))
$$;

create or replace function private.is_owner(code text) returns boolean
language sql stable security definer set search_path = '' as $$
  select private.reaches(private.own_role(code), 'admin')
$$;

-- What the calling device is told of itself. It is an owner's (`role`) also while an administrator could work there
-- without any PIN.
create or replace function private.standing(code text) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'role', case when private.device_role(m) = 'admin' or (m.role = 'owner' and not private.has_admin_pin(code))
      then 'owner' else 'staff' end,
    'rights', private.device_role(m), 'user_id', m.user_id, 'holds_keys', private.holds_keys(code))
  from public.tq_members m where m.workspace_id = code and m.device_id = auth.uid() and m.ended_at is null
$$;

create or replace function private.is_member(code text) returns boolean
language sql stable security definer set search_path = '' as $$
  select private.own_role(code) is not null
$$;

-- Who was removed is out, and so is a device on which the present passcode wasn't entered, but for an administrator's
-- own.
create or replace function private.may_stay(m public.tq_members) returns boolean
language sql stable security definer set search_path = '' as $$
  select private.device_role(m) is not null and (p.passcode = '' or m.passcode_version = p.version
    or (m.role = 'owner' and private.device_role(m) = 'admin' and private.has_admin_pin(m.workspace_id)))
  from private.passcodes p where p.workspace_id = m.workspace_id
$$;

-- To be called after every change that can shut a device out, whatever came before it.
create or replace function private.close_devices(code text) returns void
language sql volatile security definer set search_path = '' as $$
  update public.tq_members m set ended_at = now()
  where m.workspace_id = code and m.ended_at is null and not private.may_stay(m)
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

-- Opens, joins or creates a workspace for the calling device. One that is in needs no passcode; one that was shut out
-- comes back with the present one, and as a new device when its person is gone.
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
  outcome text := 'opened';
  is_in boolean;
  knows_passcode boolean;
  member public.tq_members;
  present private.passcodes;
  workspace public.tq_workspaces;
begin
  if auth.uid() is null then
    raise exception 'sign in first' using errcode = '42501';
  end if;

  perform private.check_length('workspace code', code, 120), private.check_length('passcode', given, 1000),
    private.check_length('workspace name', workspace_name, 1000);

  if as_staff then
    -- An owner who tries his own staff link before he has a PIN would lock himself out.
    update public.tq_members m set role = 'staff'
    where m.workspace_id = code and m.device_id = auth.uid() and m.role <> 'staff'
      and (not m.is_founder or private.has_admin_pin(code));
    if found then
      perform private.close_devices(code);
    end if;
  end if;
  select m.* into member from public.tq_members m where m.workspace_id = code and m.device_id = auth.uid();
  is_in := private.is_member(code);
  if not is_in and not private.may_try_code(code) then
    return json_build_object('status', 'too_many_tries');
  end if;
  select p.* into present from private.passcodes p where p.workspace_id = code;
  if present.workspace_id is null and may_create and not as_staff then
    -- Two devices may create the same code at once: the one whose row gets in has created it.
    insert into public.tq_workspaces (workspace_id, workspace_name)
    values (code, coalesce(nullif(trim(workspace_name), ''), '내 달력'))
    on conflict (workspace_id) do nothing;
    if found then
      insert into private.passcodes values (code, given);
      outcome := 'created';
    end if;
    select p.* into present from private.passcodes p where p.workspace_id = code;
  end if;
  if present.workspace_id is null then
    return json_build_object('status', 'not_found');
  end if;

  -- A firm without a passcode opens to whoever knows its code. On a device that was shut out any other word is a guess.
  knows_passcode := (present.passcode = '' and (is_in or member.id is null or lower(given) in ('', lower(code))))
    or outcome = 'created' or (is_in and member.passcode_version = present.version);
  if not knows_passcode and (not is_in or given <> '') then
    if private.may_try_passcode(code, given) then
      knows_passcode := present.passcode = given;
      if knows_passcode then
        delete from private.tries t where t.device_id = auth.uid() and t.code = 'passcode ' || code;
      end if;
    elsif not is_in then
      return json_build_object('status', 'too_many_tries');
    end if;
  end if;
  if not is_in and not knows_passcode then
    -- A device that was in before learns that somebody has shut it out.
    return json_build_object('status', 'wrong_passcode', 'was_closed', member.id is not null);
  end if;

  if knows_passcode then
    insert into public.tq_members as m (workspace_id, device_id, role, passcode_version)
    values (code, auth.uid(), case when as_staff then 'staff' else 'owner' end, present.version)
    on conflict (device_id, workspace_id) do update
    set ended_at = null, passcode_version = present.version,
      user_id = (select u.id from public.tq_users u
        where u.workspace_id = code and u.id = m.user_id and u.is_active is not false)
    where m.ended_at is not null or m.passcode_version <> present.version;
    -- The founder is who has created it, or who opens it first after `reset_access`.
    update public.tq_members m set is_founder = true
    where m.workspace_id = code and m.device_id = auth.uid() and m.role = 'owner' and not private.has_admin_pin(code)
      and not exists (select from public.tq_members other where other.workspace_id = code and other.is_founder);
  end if;
  select w.* into workspace from public.tq_workspaces w where w.workspace_id = code;
  return private.standing(code) || jsonb_build_object('status', outcome, 'name', workspace.workspace_name,
    'has_passcode', present.passcode <> '',
    -- The device was shut out before it could hear of that.
    'removed_user_id', (select member.user_id where not exists (select from public.tq_users u
      where u.workspace_id = code and u.id = member.user_id and u.is_active is not false)));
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

-- An admin link: the PIN says which administrator this is, and from now on the device acts for him.
create or replace function public.claim_ownership(code text, pin text) returns json
language plpgsql volatile security definer set search_path = '' as $$
#variable_conflict use_variable
declare
  person public.tq_users;
begin
  perform private.check_pin_request(code, pin);
  if not private.has_admin_pin(code) then
    return json_build_object('status', 'no_pin');
  end if;
  if not private.may_try_pin(code, coalesce(pin, '')) then
    return json_build_object('status', 'too_many_tries');
  end if;
  select u.* into person from (
    select u.* from public.tq_users u
    where u.workspace_id = code and u.role = 'admin' and u.is_active is not false and u.pin_code <> ''
    order by u.created_at limit 20) u
  where private.pin_matches(pin, u.pin_code) limit 1;
  if not found then
    return json_build_object('status', 'wrong_pin');
  end if;
  return private.act_for(code, person.id, person.pin_code);
end $$;

create or replace function private.act_for(code text, person uuid, stored_pin text) returns json
language plpgsql volatile security definer set search_path = '' as $$
begin
  perform private.uncount_pin(code);
  update public.tq_members m set user_id = person, given_pin = stored_pin
  where m.workspace_id = code and m.device_id = auth.uid();
  -- Whoever knows an administrator's PIN may read the passcode, and needn't enter it too.
  update public.tq_members m set passcode_version = p.version from private.passcodes p
  where p.workspace_id = code and m.workspace_id = code and m.device_id = auth.uid()
    and private.device_role(m) = 'admin';
  perform private.close_devices(code);
  return json_build_object('status', 'accepted', 'user_id', person);
end $$;

-- A login, in the place of the last one. The default PINs are public, so they prove nothing.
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
    return json_build_object('status', 'no_pin');
  end if;
  if not private.may_try_pin(code, concat(user_id, pin)) then
    return json_build_object('status', 'too_many_tries');
  end if;
  if private.pin_matches(pin, person.pin_code) is not true then
    return json_build_object('status', 'wrong_pin');
  end if;
  return private.act_for(code, person.id, person.pin_code);
end $$;

-- The device says who works on it. Without a PIN that is only somebody who has none, and nobody gets out of an account
-- that may do less. False when the device doesn't act for that person now, fully: he has to log in, or his account is
-- still on its way here.
create or replace function public.work_as(code text, user_id uuid) returns boolean
language plpgsql volatile security definer set search_path = '' as $$
#variable_conflict use_variable
begin
  update public.tq_members m set user_id = u.id, given_pin = null
  from public.tq_users u
  where m.workspace_id = code and m.device_id = auth.uid() and m.user_id is distinct from u.id
    and u.workspace_id = code and u.id = work_as.user_id and u.is_active is not false and u.pin_code = ''
    -- While code and passcode are all there is, the device could as well come in anew.
    and ((m.ended_at is null and m.role = 'owner' and not private.has_admin_pin(code))
      or (private.reaches(private.device_role(m), 'staff') and u.role not in ('admin', 'manager')));
  if found then
    perform private.close_devices(code);
  end if;
  return exists (select from public.tq_members m where m.workspace_id = code and m.device_id = auth.uid()
    and m.user_id = user_id and private.reaches(private.device_role(m), 'viewer'));
end $$;

-- Takes the proof away, not the person.
create or replace function public.log_out(code text) returns void
language sql volatile security definer set search_path = '' as $$
  update public.tq_members set given_pin = null
  where workspace_id = code and device_id = auth.uid() and given_pin is not null;
  select private.close_devices(code);
$$;

create or replace function public.is_workspace_owner(code text) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce(private.standing(code) ->> 'role' = 'owner', false)
$$;

-- A new device's workspace is created before its firm has a name. Earlier versions send the name that they know with each
-- connection, so that only `corrects` replaces one that was given. The answer is the name that counts.
drop function if exists public.name_workspace(text, text);
create or replace function public.name_workspace(code text, new_name text, corrects boolean default false) returns text
language plpgsql volatile security definer set search_path = '' as $$
begin
  if not private.is_owner(code) then
    raise exception 'only an owner device can name the workspace' using errcode = '42501';
  end if;
  perform private.check_length('workspace name', new_name, 1000);
  update public.tq_workspaces w set workspace_name = trim(new_name), updated_at = now()
  where w.workspace_id = code and (corrects or w.workspace_name = '내 달력') and trim(new_name) <> '';
  return (select w.workspace_name from public.tq_workspaces w where w.workspace_id = code);
end $$;

create or replace function private.change_passcode(code text, new_passcode text) returns void
language plpgsql volatile security definer set search_path = '' as $$
begin
  perform private.check_length('passcode', new_passcode, 1000);
  update private.passcodes p set passcode = coalesce(new_passcode, ''),
    version = p.version + (coalesce(new_passcode, '') <> '')::integer
  where p.workspace_id = code and p.passcode <> coalesce(new_passcode, '');
  if found then
    update public.tq_workspaces w set updated_at = now() where w.workspace_id = code;
  end if;
end $$;

-- Sets or removes (empty) the passcode.
create or replace function public.set_workspace_passcode(code text, new_passcode text) returns void
language plpgsql volatile security definer set search_path = '' as $$
begin
  if not private.holds_keys(code) then
    raise exception 'only an owner device can change the passcode' using errcode = '42501';
  end if;
  perform private.change_passcode(code, new_passcode);
  update public.tq_members m set passcode_version = p.version from private.passcodes p
  where p.workspace_id = code and m.workspace_id = code and m.device_id = auth.uid();
  perform private.close_devices(code);
end $$;

-- The operator's way back for an owner who can't get in any more: for the service key only. With `forget_pins` the
-- administrators have none afterwards, everybody enters anew, and who opens the firm first is its founder.
create or replace function public.reset_access(code text, new_passcode text, forget_pins boolean default false)
returns void language plpgsql volatile security definer set search_path = '' as $$
begin
  if coalesce(new_passcode, '') = '' or not exists (select from private.passcodes p where p.workspace_id = code) then
    raise exception 'a passcode and the code of a workspace are needed' using errcode = '22023';
  end if;
  perform private.change_passcode(code, new_passcode);
  if forget_pins then
    -- As if they had never been here. The rows stay, so that open pages hear of it.
    update public.tq_members m set ended_at = now(), role = 'owner', is_founder = false, user_id = null, given_pin = null,
      passcode_version = 0
    where m.workspace_id = code;
    update public.tq_users u set pin_code = '', updated_at = greatest(now(), u.updated_at + interval '1 millisecond')
    where u.workspace_id = code and u.role = 'admin' and u.pin_code <> '';
  end if;
  delete from private.tries t where t.code in ('pin ' || reset_access.code, 'passcode ' || reset_access.code);
  perform private.close_devices(code);
end $$;

-- The present passcode, for the owner's settings and invitations. Null for everybody else, and on a device on which it
-- wasn't entered: what it shows there would open that device again once it is shut out.
create or replace function public.workspace_passcode(code text) returns text
language sql stable security definer set search_path = '' as $$
  select p.passcode from private.passcodes p join public.tq_members m on m.workspace_id = p.workspace_id
  where p.workspace_id = code and m.device_id = auth.uid() and private.device_role(m) = 'admin'
    and (p.passcode = '' or m.passcode_version = p.version)
$$;

-- Whether a typed code is a firm's. Limited, because a code without a passcode opens the workspace.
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
  return private.standing(code) || jsonb_build_object('visitor', seen.id, 'visits', seen.visits, 'time', now(),
    'is_owner', private.standing(code) ->> 'role' = 'owner');
end $$;

create or replace function public.leave_workspace(code text) returns void
language sql volatile security definer set search_path = '' as $$
  -- One that was shut out already keeps no PIN either.
  update public.tq_members set ended_at = coalesce(ended_at, now()), given_pin = null
  where workspace_id = code and device_id = auth.uid() and (ended_at is null or given_pin is not null)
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
  t record;
begin
  for t in
    -- Who may read, add, change and delete: see `private.device_role`. What a viewer may follows below.
    select * from (values
      -- Besides, `guard_users` looks at each change.
      ('tq_users', 'guest', 'viewer', 'viewer', 'admin'),
      ('tq_events', 'guest', 'viewer', 'viewer', 'viewer'),
      ('tq_memos', 'guest', 'viewer', 'viewer', 'viewer'),
      ('tq_clients', 'guest', 'staff', 'staff', 'staff'),
      ('tq_email_logs', 'guest', 'viewer', 'viewer', 'viewer'),
      -- They hold everybody's private events, and what was deleted since.
      ('tq_backups', 'admin', 'viewer', 'admin', 'admin'),
      ('tq_audit_logs', 'guest', 'viewer', 'admin', 'admin')
    ) as rules (name, reads, adds, changes, deletes)
  loop
    -- An id is unique within its workspace only: no firm can take, or probe for, another firm's ids.
    if not exists (
      select from pg_index where indrelid = format('public.%I', t.name)::regclass and indisprimary and indnkeyatts = 2
    ) then
      execute format('alter table public.%I drop constraint if exists %I, add primary key (workspace_id, id)',
        t.name, t.name || '_pkey');
    end if;
    execute format('create index if not exists %I on public.%I (workspace_id, %s desc)',
      t.name || '_workspace', t.name, case t.name when 'tq_clients' then 'updated_at' else 'created_at' end);
    execute format('alter table public.%I enable row level security', t.name);
    execute format('revoke all on public.%I from anon, authenticated', t.name);
    execute format('grant select, insert, update, delete on public.%I to authenticated', t.name);
    execute format('grant all on public.%I to service_role', t.name);
    execute format('
      drop policy if exists "members" on public.%1$I;
      drop policy if exists "read" on public.%1$I;
      drop policy if exists "add" on public.%1$I;
      drop policy if exists "change" on public.%1$I;
      drop policy if exists "delete" on public.%1$I;
      drop policy if exists "members add" on public.%1$I;
      drop policy if exists "members change" on public.%1$I;
      drop policy if exists "members delete" on public.%1$I;
      create policy "read" on public.%1$I for select to authenticated
        using (workspace_id = any (array(select private.workspaces_as(%2$L))));
      create policy "add" on public.%1$I for insert to authenticated
        with check (workspace_id = any (array(select private.workspaces_as(%3$L))));
      create policy "change" on public.%1$I for update to authenticated
        using (workspace_id = any (array(select private.workspaces_as(%4$L))));
      create policy "delete" on public.%1$I for delete to authenticated
        using (workspace_id = any (array(select private.workspaces_as(%5$L))))',
      t.name, t.reads, t.adds, t.changes, t.deletes);
    if t.name <> 'tq_audit_logs' then
      execute format('create or replace trigger keep_workspace before update on public.%I
        for each row execute function private.keep_workspace()', t.name);
    end if;
    if t.name not in ('tq_backups', 'tq_audit_logs') then
      execute format('create or replace trigger announce_deletions after delete on public.%I
        referencing old table as deleted for each statement execute function private.announce_deletions()', t.name);
    end if;
  end loop;
end $$;
drop policy if exists "remove administrators" on public.tq_users;
drop function if exists private.free_settings_id() cascade;

-- The firm's profile holds the bank account that its customers pay into, the letter goes to them with it, its lists hold
-- the fixed prices of quotes, and a rule list makes the owner's PC mail ledgers: all take the finance right.
drop policy if exists "add profile" on public.tq_memos;
create policy "add profile" on public.tq_memos as restrictive for insert to authenticated
  with check (scope not in ('supplier_cfg', 'statement_letter', 'firm_lists') or workspace_id = any (array(select private.workspaces_as('manager'))));
drop policy if exists "change profile" on public.tq_memos;
create policy "change profile" on public.tq_memos as restrictive for update to authenticated
  using (scope not in ('supplier_cfg', 'statement_letter', 'firm_lists') or workspace_id = any (array(select private.workspaces_as('manager'))));
drop policy if exists "delete profile" on public.tq_memos;
create policy "delete profile" on public.tq_memos as restrictive for delete to authenticated
  using (scope not in ('supplier_cfg', 'statement_letter', 'firm_lists') or workspace_id = any (array(select private.workspaces_as('manager'))));
-- What an administrator tells the assistant is for administrators alone.
drop policy if exists "administrators' memory" on public.tq_memos;
create policy "administrators' memory" on public.tq_memos as restrictive to authenticated
  using (scope <> 'admin_memory' or workspace_id = any (array(select private.workspaces_as('admin'))));
drop policy if exists "add mail rules" on public.tq_audit_logs;
create policy "add mail rules" on public.tq_audit_logs as restrictive for insert to authenticated
  with check (action_type is distinct from 'PSM_AUTO_EMAIL_SCHEDULES'
    or workspace_id = any (array(select private.workspaces_as('manager'))));
drop policy if exists "change mail rules" on public.tq_audit_logs;
create policy "change mail rules" on public.tq_audit_logs as restrictive for update to authenticated
  using (action_type is distinct from 'PSM_AUTO_EMAIL_SCHEDULES'
    or workspace_id = any (array(select private.workspaces_as('manager'))));

-- A viewer adds and changes what is his own. In messages of others he leaves his read mark: see `keep_words`.
do $$
declare
  t record;
  is_staff constant text := 'workspace_id = any (array(select private.workspaces_as(''staff'')))';
  is_own constant text := '(workspace_id, owner_id) in (select * from private.own_people())';
begin
  for t in
    select * from (values
      ('tq_events', format('%s or (scope = ''personal'' and %s)', is_staff, is_own), ''),
      ('tq_memos', format('%s or (scope in (''work'', ''personal'', ''chat'', ''dm'', ''put_away'') and %s)', is_staff, is_own),
        ' or scope in (''chat'', ''dm'')')
    ) as rules (name, may_change, may_mark)
  loop
    execute format('
      create policy "members add" on public.%1$I as restrictive for insert to authenticated with check (%2$s);
      create policy "members change" on public.%1$I as restrictive for update to authenticated using (%2$s%3$s);
      create policy "members delete" on public.%1$I as restrictive for delete to authenticated using (%2$s)',
      t.name, t.may_change, t.may_mark);
  end loop;
end $$;

create or replace function private.json_object_of(value text) returns jsonb
language plpgsql immutable set search_path = '' as $$
begin
  return case when jsonb_typeof(value::jsonb) = 'object' then value::jsonb end;
exception when others then
  return null;
end $$;

create or replace function private.list_in(value jsonb, name text) returns jsonb
language sql immutable set search_path = '' as $$
  select case when jsonb_typeof(value -> name) = 'array' then value -> name else '[]' end
$$;

-- Of a message that somebody else has written, a viewer's change keeps the words. Its title lists in JSON who has done
-- what with it: there he enters and strikes out himself alone.
create or replace function private.keep_words() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  title jsonb := private.json_object_of(old.title);
  wanted constant jsonb := private.json_object_of(new.title);
  own_names jsonb;
  list record;
begin
  if auth.uid() is null or private.reaches(private.own_role(old.workspace_id), 'staff')
    or (old.workspace_id, old.owner_id) in (select * from private.own_people())
  then
    return new;
  end if;
  select jsonb_build_array(u.id, u.name) into own_names
  from public.tq_users u where (u.workspace_id, u.id) in (select * from private.own_people())
    and u.workspace_id = old.workspace_id;
  for list in select key, value from jsonb_each(wanted) where jsonb_typeof(value) = 'array'
      and jsonb_typeof(coalesce(title -> key, '[]')) = 'array' loop
    title := title || jsonb_build_object(list.key, (
      select coalesce(jsonb_agg(entry), '[]') from (
        select entry from jsonb_array_elements(title -> list.key) as entry where not own_names @> entry
        union all
        select entry from jsonb_array_elements(list.value) as entry where own_names @> entry) as entries));
  end loop;
  old.title := case when title = wanted then new.title else coalesce(title::text, old.title) end;
  old.updated_at := new.updated_at;
  return old;
end $$;
create or replace trigger keep_words before update on public.tq_memos
  for each row when (old.scope in ('chat', 'dm')) execute function private.keep_words();

-- What employees have told the assistant is one row, which each device writes whole. Of it, everybody changes and deletes
-- what is his own, an administrator all. What somebody else has told stays as it is stored. Where devices have noted it as
-- deleted, or hold a later text under its id, it gets another one.
create or replace function private.keep_facts() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  wanted constant jsonb := coalesce(private.json_object_of(new.content), '{}');
  sent constant jsonb := private.list_in(wanted, 'items');
  person constant uuid := (select m.user_id from public.tq_members m
    where m.workspace_id = new.workspace_id and m.device_id = auth.uid());
  kept jsonb;
begin
  if auth.uid() is null or private.reaches(private.own_role(new.workspace_id), 'admin') then
    return new;
  end if;
  if tg_op = 'UPDATE' and old.scope = 'ai_memory' then
    new.scope := old.scope;
  end if;
  select jsonb_agg(case when wanted -> 'deletedIds' ? (fact ->> 'id') or sent_at > fact ->> 'updatedAt' collate "C"
    then fact || jsonb_build_object('id', 'mem_' || md5(concat(fact ->> 'id', fact ->> 'fact'))) else fact end)
  into kept
  from public.tq_memos m, jsonb_array_elements(private.list_in(private.json_object_of(m.content), 'items')) as fact,
    lateral (select max(item ->> 'updatedAt' collate "C") as sent_at from jsonb_array_elements(sent) as item
      where item -> 'id' = fact -> 'id') as known
  where m.workspace_id = new.workspace_id and (m.scope = 'ai_memory' or m.title = '__AI_SECRETARY_MEMORY__')
    and not sent @> jsonb_build_array(jsonb_build_object('fact', fact -> 'fact', 'author', fact -> 'author'))
    -- Of more than 500, devices drop the oldest.
    and (jsonb_array_length(sent) < 500 or sent_at is not null or wanted -> 'deletedIds' ? (fact ->> 'id'))
    and not exists (
      select from public.tq_users u where u.workspace_id = m.workspace_id
        -- Until a device has said who works there, he may be anybody without a PIN.
        and case when person is null then u.pin_code = '' else u.id = person end
        and case when fact ->> 'authorId' <> '' then fact ->> 'authorId' = u.id::text else fact ->> 'author' = u.name end);
  if kept is not null then
    new.content := wanted || jsonb_build_object('items', (
      select jsonb_agg(fact order by fact ->> 'updatedAt' collate "C" desc) from (
        select fact from jsonb_array_elements(sent) as fact
          where not kept @> jsonb_build_array(jsonb_build_object('id', fact -> 'id'))
        union all
        select jsonb_array_elements(kept)) as facts));
    -- The device that has sent it reads it anew.
    new.updated_at := new.updated_at + interval '1 millisecond';
  end if;
  return new;
end $$;
create or replace trigger keep_facts before update on public.tq_memos
  for each row when (old.scope = 'ai_memory' or new.scope = 'ai_memory' or new.title = '__AI_SECRETARY_MEMORY__')
  execute function private.keep_facts();
create or replace trigger keep_facts_of_others before insert on public.tq_memos
  for each row when (new.scope = 'ai_memory' or new.title = '__AI_SECRETARY_MEMORY__')
  execute function private.keep_facts();
drop policy if exists "delete facts" on public.tq_memos;
create policy "delete facts" on public.tq_memos as restrictive for delete to authenticated
  using (scope <> 'ai_memory' or workspace_id = any (array(select private.workspaces_as('admin'))));

drop policy if exists "count use" on public.tq_audit_logs;
create policy "count use" on public.tq_audit_logs for insert to authenticated
  with check (target_type = 'member_usage_stats' and workspace_id = any (array(select private.workspaces_as('guest'))));

-- Who may enter, change and remove people. `new` is null when somebody is removed, which the delete policy leaves to
-- administrators. A refused removal leaves the row, as that of a row policy does.
create or replace function private.guard_users() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  member public.tq_members;
  own_role text;
  was_key constant boolean := tg_op <> 'INSERT' and old.role = 'admin' and old.is_active is not false
    and old.pin_code <> '';
  is_key constant boolean := tg_op <> 'DELETE' and new.role = 'admin' and new.is_active is not false
    and new.pin_code <> '';
  may_edit boolean;
begin
  if auth.uid() is null then
    return case when tg_op = 'DELETE' then old else new end;
  end if;
  if tg_op = 'INSERT' then
    -- An upsert of an existing row comes here again as an update.
    perform from public.tq_users u where u.workspace_id = new.workspace_id and u.id = new.id
      and private.is_member(new.workspace_id) for key share;
    if found then
      return new;
    end if;
  end if;
  select m.* into member from public.tq_members m
  where m.workspace_id = case when tg_op = 'DELETE' then old.workspace_id else new.workspace_id end
    and m.device_id = auth.uid();
  own_role := private.own_role(member.workspace_id);

  -- Without any administrator's PIN the firm would be open again to whoever has the code.
  if was_key and not is_key and not private.has_admin_pin(old.workspace_id, old.id) then
    may_edit := false;
  elsif own_role = 'admin' then
    may_edit := private.holds_keys(member.workspace_id) or not (is_key
      or (tg_op <> 'INSERT' and old.role = 'admin' and (tg_op = 'DELETE' or new.role <> 'admin' or new.is_active is false)));
  elsif tg_op = 'INSERT' then
    may_edit := private.reaches(own_role, 'staff') and new.role in ('staff', 'viewer');
  elsif tg_op = 'UPDATE' then
    may_edit := (new.id, new.role, new.is_active is false) = (old.id, old.role, old.is_active is false)
      and ((old.id = member.user_id and old.role = own_role)
        or (private.reaches(own_role, 'staff') and old.role in ('staff', 'viewer') and old.pin_code = ''));
  end if;
  if may_edit is not true then
    if tg_op = 'DELETE' then
      return null;
    end if;
    raise exception 'this device may not make this change to a user' using errcode = '42501';
  end if;
  if tg_op = 'DELETE' then
    return old;
  end if;

  if tg_op = 'UPDATE' and old.pin_code not like '$2_$%' and private.pin_matches(old.pin_code, new.pin_code) then
    -- An old PIN in clear that is only hashed now is still the same.
    update public.tq_members m set given_pin = new.pin_code
    where m.workspace_id = old.workspace_id and m.user_id = old.id and m.given_pin = old.pin_code;
  elsif new.pin_code <> '' and (tg_op = 'INSERT' or new.pin_code <> old.pin_code) then
    -- Whoever has just chosen the PIN has entered it. The first one of an administrator also says who works here.
    update public.tq_members m set given_pin = new.pin_code, user_id = new.id
    where m.id = member.id and (m.user_id = new.id
      or (m.user_id is null and is_key and not private.has_admin_pin(new.workspace_id)));
  end if;
  return new;
end $$;
create or replace trigger guard_users before insert or update or delete on public.tq_users
  for each row execute function private.guard_users();

create or replace function private.close_devices_of_users() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform private.close_devices(old.workspace_id);
  return null;
end $$;
create or replace trigger close_devices_of_removed after delete on public.tq_users
  for each row execute function private.close_devices_of_users();
create or replace trigger close_devices_of_changed after update on public.tq_users
  for each row when ((old.role, old.pin_code, old.is_active) is distinct from (new.role, new.pin_code, new.is_active))
  execute function private.close_devices_of_users();

-- Earlier versions noted a device's past in marks of its own: who was logged in there, or had given his PIN, still is.
do $$
begin
  if exists (select from pg_attribute where attrelid = 'public.tq_members'::regclass and attname = 'login_user_id'
    and not attisdropped)
  then
    alter table public.tq_members
      add column if not exists gave_admin_pin boolean, add column if not exists pin_user_id uuid;
    update public.tq_members m set user_id = coalesce(m.user_id, m.login_user_id, m.pin_user_id),
      role = case when m.gave_admin_pin then 'owner' else m.role end;
    update public.tq_members m set given_pin = u.pin_code
    from public.tq_users u
    where u.workspace_id = m.workspace_id and u.id = m.user_id and u.pin_code <> ''
      and (u.id = m.login_user_id or (m.gave_admin_pin and u.id = m.pin_user_id));
    perform private.close_devices(w.workspace_id) from public.tq_workspaces w;
  end if;
end $$;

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
    or private.addressee(after_data, workspace_id) = any (array(select private.workspaces_as('guest'))));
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
  using (target_type = 'member_usage_stats' and workspace_id = any (array(select private.workspaces_as('guest'))));
drop policy if exists "notices of the maker" on public.tq_audit_logs;
create policy "notices of the maker" on public.tq_audit_logs for select to authenticated
  using (author_id is null and (
    target_type = 'app_update_popup_config'
    or (target_type = 'admin_direct_note' and (
      target_id like 'broadcast:%'
      or private.addressee(after_data, workspace_id) = any (array(select private.workspaces_as('guest')))
    ))
  ));
drop policy if exists "answers to the maker" on public.tq_audit_logs;
create policy "answers to the maker" on public.tq_audit_logs for update to authenticated
  using (author_id is null and target_type = 'admin_direct_note' and coalesce(target_id, '') not like 'broadcast:%'
    and private.addressee(after_data, workspace_id) = any (array(select private.workspaces_as('viewer'))));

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
  using (workspace_id = any (array(select private.workspaces_as('guest'))));
-- The maker's notice to the firm: a member may take it down.
drop policy if exists "members clear the notice" on public.tq_workspaces;
create policy "members clear the notice" on public.tq_workspaces for update to authenticated
  using (workspace_id = any (array(select private.workspaces_as('viewer')))) with check (direct_notice = '');
grant update (direct_notice) on public.tq_workspaces to authenticated;

drop policy if exists "members read" on public.tq_deletions;
create policy "members read" on public.tq_deletions for select to authenticated
  using (workspace_id = any (array(select private.workspaces_as('guest'))));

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
grant execute on function private.workspaces_as(text), private.own_people(), private.my_folders(text),
  private.id_number(text), private.row_checksum(text, timestamptz), private.is_history(text),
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
revoke all on function public.reset_access(text, text, boolean) from public, anon, authenticated;
grant execute on function public.reset_access(text, text, boolean) to service_role;

-- ─── Files ─────────────────────────────────────────────────────────────────────────────────────────────

-- Whoever has a file's address can read it; the addresses hold a fingerprint of the content.
insert into storage.buckets (id, name, public) values ('cal-attachments', 'cal-attachments', true)
on conflict (id) do update set public = true;
-- Every device may put something here, so that it takes the community's small pictures and nothing else.
insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
values ('pelmo-lounge', 'pelmo-lounge', true, 1048576, array['image/webp', 'image/png', 'image/jpeg'])
on conflict (id) do update set public = true, file_size_limit = excluded.file_size_limit,
  allowed_mime_types = excluded.allowed_mime_types;

-- Whoever may not change the firm's jobs adds files, and changes and removes those that he has added.
do $$
declare
  rule record;
  is_file constant text := 'bucket_id = ''cal-attachments'' and (storage.foldername(name))[1] = ''velmar''
    and (storage.foldername(name))[2] = any (array(select private.my_folders(%L)))';
  may_change constant text := format('(%s) or (%s and owner_id = (select auth.uid())::text)',
    format(is_file, 'staff'), format(is_file, 'viewer'));
begin
  drop policy if exists "members keep their files" on storage.objects;
  for rule in
    select * from (values
      ('members see their files', 'select', 'using', format(is_file, 'guest')),
      ('members add files', 'insert', 'with check', format(is_file, 'viewer')),
      ('members change files', 'update', 'using', may_change),
      ('members remove files', 'delete', 'using', may_change)
    ) as rules (name, command, kind, condition)
  loop
    execute format('drop policy if exists %I on storage.objects', rule.name);
    execute format('create policy %I on storage.objects for %s to authenticated %s (%s)',
      rule.name, rule.command, rule.kind, rule.condition);
  end loop;
end $$;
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

-- The private channel `tq-realtime-` plus the code carries a workspace's messages and presence. Jobs travel on it, so that
-- who may not change them hears the messages, sends none, and is seen.
drop policy if exists "members listen" on realtime.messages;
create policy "members listen" on realtime.messages for select to authenticated
  using (extension in ('broadcast', 'presence') and (select realtime.topic()) = any (
    array(select 'tq-realtime-' || code from private.workspaces_as('guest') as code)));
drop policy if exists "members speak" on realtime.messages;
create policy "members speak" on realtime.messages for insert to authenticated
  with check ((select realtime.topic()) = any (array(select 'tq-realtime-' || code
    from private.workspaces_as(case extension when 'broadcast' then 'staff' when 'presence' then 'guest' end) as code)));

-- ─── What earlier versions had ─────────────────────────────────────────────────────────────────────────

alter table public.tq_members
  drop column if exists gave_admin_pin, drop column if exists pin_user_id, drop column if exists login_user_id,
  drop column if exists removed_name, drop column if exists seen_at;
drop trigger if exists end_logins on public.tq_users;
drop function if exists private.end_logins(), private.my_workspaces(), private.owned_workspaces(),
  private.key_workspaces(), private.present_workspaces(), private.editable_workspaces(), private.finance_workspaces(),
  private.own_events(), private.my_folders(), private.admins(text), private.is_proven_owner(public.tq_members),
  private.user_of(public.tq_members);

reset check_function_bodies;
