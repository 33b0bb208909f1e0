import type { ReminderLight } from "./contract";

/** The lights that are on after this one has changed; those whose time is over go out. */
export const lightsAfter = (lights: ReminderLight[], change: ReminderLight | null, now: number) => {
    const others = lights.filter(({ sourceKey, expiresAtMs = Infinity }) => sourceKey !== change?.sourceKey && expiresAtMs > now);
    return change && !change.clear && (change.expiresAtMs ?? Infinity) > now ? [...others, change] : others;
};
