import { currentLocale, type Locale } from "./texts";

// Making a formatter takes longer than all it formats on one page.
const made = new Map<string, unknown>();
const formatter = <F>(name: string, make: (locale: Locale) => F): F => {
    const key = `${name} ${currentLocale()}`;
    if (!made.has(key)) made.set(key, make(currentLocale()));
    return made.get(key) as F;
};

const twoDigits = (value: number) => String(value).padStart(2, "0");

/** What isn't known. */
export const unknown = "–";

/** A moment or length of a match: 7:05, 61:30. */
export const matchTime = (seconds: number) => {
    const whole = Math.max(0, Math.floor(seconds));
    return `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`;
};

export const clockTime = (ms: number) => {
    const date = new Date(ms);
    return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
};

const midnight = (ms: number) => new Date(ms).setHours(0, 0, 0, 0);
const capital = (text: string) => text[0]!.toUpperCase() + text.slice(1);

/** Today, yesterday, the weekday of the last six days, then the date. */
export const day = (ms: number, now = Date.now()) => {
    const date = new Date(ms);
    const daysAgo = Math.round((midnight(now) - midnight(ms)) / 86_400_000); // some have 23 hours
    if (daysAgo === 0 || daysAgo === 1) {
        const relative = formatter("relative", (locale) => new Intl.RelativeTimeFormat(locale, { numeric: "auto" }));
        return capital(relative.format(-daysAgo, "day"));
    }
    if (daysAgo > 1 && daysAgo < 7)
        return formatter("weekday", (locale) => new Intl.DateTimeFormat(locale, { weekday: "short" })).format(date);
    const sameYear = date.getFullYear() === new Date(now).getFullYear();
    return formatter(
        `date ${sameYear}`,
        (locale) => new Intl.DateTimeFormat(locale, { month: "short", day: "numeric", year: sameYear ? undefined : "numeric" }),
    ).format(date);
};

export const dayAndTime = (ms: number, now = Date.now()) => `${day(ms, now)} ${clockTime(ms)}`;

export const number = (value: number, digits = 0) =>
    formatter(
        `number ${digits}`,
        (locale) => new Intl.NumberFormat(locale, { minimumFractionDigits: digits, maximumFractionDigits: digits }),
    ).format(value);

/** A difference, always with its sign: +320, −45, 0. */
export const signed = (value: number, digits = 0) => {
    const text = number(Math.abs(value), digits);
    if (text === number(0, digits)) return text;
    return (value < 0 ? "−" : "+") + text;
};

/** `share` of 1. */
export const percent = (share: number) => `${number(100 * share)}%`;

const inUnit = (size: number, unit: string) => `${number(size, size < 9.95 ? 1 : 0)} ${unit}`;

/** Sizes of files: 0.3 GB, 12 GB. */
export const gigabytes = (bytes: number) => inUnit(bytes / 1e9, "GB");

/** For what may be small: 0.4 MB, 320 MB, 1.2 GB. */
export const fileSize = (bytes: number) => (bytes < 999.5e6 ? inUnit(bytes / 1e6, "MB") : gigabytes(bytes));
