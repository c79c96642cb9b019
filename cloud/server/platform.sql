-- What a hosted project brings along by itself and schema.sql builds on: roles, sign-in, files, messages.
-- Applied at every start, before schema.sql.

do $$
begin
  if not exists (select from pg_roles where rolname = 'authenticated') then
    create role anon nologin;
    create role authenticated nologin;
    create role service_role nologin bypassrls;
  end if;
end $$;

create schema if not exists auth;
create schema if not exists storage;
create schema if not exists realtime;
grant usage on schema auth, storage, realtime to anon, authenticated, service_role;

create or replace function auth.uid() returns uuid language sql stable as $$
  select (nullif(current_setting('request.jwt.claims', true), '')::json ->> 'sub')::uuid
$$;

create table if not exists auth.keys (
  name text primary key,
  value text not null
);
create table if not exists auth.users (
  id uuid primary key default gen_random_uuid(),
  data jsonb not null,
  created_at timestamptz not null default now()
);
-- The refresh token is the identity of a device that has no password, so it stays the same for its whole
-- life: a lost answer to a refresh must not cost the device its workspaces.
create table if not exists auth.sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users on delete cascade,
  token_hash text not null unique,
  created_at timestamptz not null default now()
);
create index if not exists sessions_user on auth.sessions (user_id);

create table if not exists storage.buckets (
  id text primary key,
  name text not null,
  public boolean not null default false
);
alter table storage.buckets
  add column if not exists file_size_limit bigint,
  add column if not exists allowed_mime_types text[];
-- `version` names the file on disk that holds the content.
create table if not exists storage.objects (
  id uuid primary key default gen_random_uuid(),
  bucket_id text not null references storage.buckets,
  name text not null,
  version uuid not null,
  metadata jsonb not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (bucket_id, name)
);
alter table storage.objects add column if not exists owner_id text default auth.uid()::text;
alter table storage.objects enable row level security;
grant select, insert, update, delete on storage.objects to authenticated, service_role;

create or replace function storage.foldername(name text) returns text[] language sql immutable as $$
  select (string_to_array(name, '/'))[: cardinality(string_to_array(name, '/')) - 1]
$$;

create or replace function realtime.topic() returns text language sql stable as $$
  select nullif(current_setting('realtime.topic', true), '')
$$;

-- Only asked who may read and write here; nothing is kept in it.
create table if not exists realtime.messages (
  id uuid primary key default gen_random_uuid(),
  topic text not null,
  extension text not null
);
alter table realtime.messages enable row level security;
grant select, insert on realtime.messages to anon, authenticated, service_role;

-- Row changes of the running transaction, for the change feeds: a JSON list for each statement, one a line.
-- They travel in a setting, because that ends with the transaction and costs no write.
create or replace function realtime.note_changes() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  noted text := (
    select json_agg(json_build_object(
      'table', tg_table_name,
      'operation', tg_op,
      'record', to_json(r)
    )) from changed r
  );
begin
  if noted is not null then
    perform set_config('realtime.changes',
      concat(current_setting('realtime.changes', true), replace(noted, e'\n', ''), e'\n'), true);
  end if;
  return null;
end $$;
