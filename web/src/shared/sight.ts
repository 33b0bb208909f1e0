import { useEffect, useState } from "preact/hooks";
import { steadyNow, steadyTime } from "./clock";
import { source, useSource } from "./source";
import { update } from "./update";

/** What the program knows of the part of it that sees the match; several times a second during one. */
interface Health {
    status: string;
    visual_ready?: boolean;
    observedAtMs?: number | null;
    freshForMs?: number;
}

const health = source<Health>({
    ask: "ostrel_get_health",
    event: "tarn:ostrel-health",
    brings: "value",
    arrived: (told) => ({ ...told, observedAtMs: told.observedAtMs && steadyTime(told.observedAtMs) }),
    everyones: true,
});

export type Sight = "sees" | "blind" | "waits" | "starts" | "notInstalled" | "signedOut" | "smooth" | "mayhem" | "off" | "broken";

const byStatus: Record<string, Sight> = {
    idle: "waits",
    starting: "starts",
    stopping: "off",
    missing_exe: "notInstalled",
    auth_required: "signedOut",
    smooth_paused: "smooth",
    unsupported_mode: "mayhem",
    disabled: "off",
};

/** A picture counts for a moment only, and nobody says when that is over. */
export const sightOf = ({ status, visual_ready, observedAtMs, freshForMs = 0 }: Health, now = steadyNow()): Sight => {
    if (status !== "running") return byStatus[status] ?? "broken";
    return visual_ready && now <= (observedAtMs ?? 0) + freshForMs ? "sees" : "blind";
};

/** Why nothing will be seen of a match; nothing while that isn't known, and when it is. */
export const useBlindness = () => {
    const { value } = useSource(health, (known) => sightOf(known));
    return value === "notInstalled" || value === "signedOut" || value === "smooth" || value === "off" || value === "broken" ? value : undefined;
};

/** Nothing where the part that sees isn't there and can't be had. */
export const useSight = () => {
    const { value: told } = useSource(health, (known) => sightOf(known));
    const { value: canBeHad } = useSource(update, ({ type }) => type !== "unsupported");
    const value = told === "notInstalled" && !canBeHad ? undefined : told;
    const [, draw] = useState(0);
    useEffect(() => {
        if (value !== "sees") return;
        const timer = setInterval(() => {
            if (health.known.value && sightOf(health.known.value) !== "sees") draw((times) => times + 1);
        }, 1000);
        return () => clearInterval(timer);
    }, [value]);
    return value;
};
