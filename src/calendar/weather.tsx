/*
 * Keeps a cache of daily forecasts and draws the small chip for one day from it. keepWeatherFresh
 * fetches once at the start and then on a timer; each reply that holds days is written into
 * weatherCache by date, after which weatherChanged tells listeners to draw again. A failed fetch
 * leaves cache and screen as they were.
 */
import { settings } from '#settings';
import { command } from '../core/command';
import { emitter } from '../core/emitter';
import { fetchWithTimeout } from '../core/fetch';

interface Forecast {
  icon: string;
  max: number;
  min: number;
  /** Chance of rain in percent. */
  pop: number;
}

/** Forecasts by day. */
export const weatherCache: Record<string, Forecast> = {};
export const weatherChanged = emitter();

/**
 * Searched from the top for the first limit that is not below the code, so the limits must rise.
 * Code 61 passes 0, 3 and 48 and stops at 67, the rain icon; a code above 99 gets the fallback.
 */
const ICONS: [upTo: number, icon: string][] = [
  [0, '☀️'],
  [3, '⛅'],
  [48, '🌫️'],
  [67, '🌧️'],
  [77, '❄️'],
  [82, '🌦️'],
  [86, '❄️'],
  [99, '⛈️'],
];

/** The icon of a WMO weather code. */
const wmoCodeToIcon = command(
  'wmoCodeToIcon',
  (code: number): string => ICONS.find(([upTo]) => code <= upTo)?.[1] ?? '🌤️',
);

interface ForecastReply {
  daily?: { time?: string[] } & Record<string, (number | null)[] | undefined>;
}

/** Takes a reply of the forecast service into the cache; false when it holds no days. */
function takeForecast(reply: ForecastReply): boolean {
  const { daily } = reply;
  if (!Array.isArray(daily?.time)) return false;
  daily.time.forEach((date, i) => {
    // The reply holds one list per field, and index i is the same day in each of them. A missing
    // list or a null entry counts as 0.
    const value = (field: string) => Math.round(Number(daily[field]?.[i] ?? 0));
    weatherCache[date] = {
      icon: wmoCodeToIcon(value('weather_code')),
      max: value('temperature_2m_max'),
      min: value('temperature_2m_min'),
      pop: value('precipitation_probability_max'),
    };
  });
  return true;
}

/** Fetches the next 14 days. Without a network the calendar keeps the forecast it has. */
const fetchWeatherForecast = command('fetchWeatherForecast', async (): Promise<void> => {
  const { weatherForecastUrl, weatherLatitude, weatherLongitude } = settings;
  if (!weatherForecastUrl) return;
  const query = [
    `latitude=${weatherLatitude}`,
    `longitude=${weatherLongitude}`,
    'daily=weather_code,temperature_2m_max,temperature_2m_min,precipitation_probability_max',
    'timezone=Asia%2FSeoul',
    'forecast_days=14',
  ];
  try {
    const reply = await fetchWithTimeout(`${weatherForecastUrl}?${query.join('&')}`);
    // Listeners are not called for an error status or a reply without days, since the cache has
    // not changed.
    if (!reply.ok || !takeForecast(await reply.json())) return;
  } catch {
    return;
  }
  weatherChanged.emit();
});

export function keepWeatherFresh() {
  void fetchWeatherForecast();
  // Every 30 minutes, in milliseconds. The timer is never stopped, so this should be called once.
  setInterval(fetchWeatherForecast, 1_800_000);
}

export function WeatherChip({ date }: { date: string }) {
  const day = weatherCache[date];
  if (!day) return null;
  // From 45 percent on, the chip warns and shows the chance of rain; below that it stands only in
  // the tooltip.
  const rain = day.pop >= 45;
  return (
    <span
      class={rain ? 'weather-chip rain-warn' : 'weather-chip'}
      title={`기온 ${day.min}°~${day.max}° / 강수확률 ${day.pop}%`}
    >
      <span>{day.icon}</span>
      {rain && <span>{day.pop}%</span>}
      <span>{day.max}°</span>
    </span>
  );
}
