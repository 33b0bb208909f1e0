import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { addressNow, holdsUnsavedText, open } from "../shared/router";
import { source, useSource } from "../shared/source";
import type { Moment } from "./area";

const moments: Partial<Record<string, Moment>> = {
    Lobby: "lobby",
    Matchmaking: "lobby",
    ReadyCheck: "lobby",
    ChampSelect: "draft",
    GameStart: "match",
    InProgress: "match",
    Reconnect: "match",
    WaitingForStats: "end",
    PreEndOfGame: "end",
    EndOfGame: "end",
};

/** The moment that a phase of the client belongs to. A match's end lasts until the next lobby. */
export const momentAfter = (before: Moment, phase: string): Moment => moments[phase] ?? (before === "end" ? "end" : "quiet");

// The first answer tells of much more; afterwards each event is the phase itself.
const clientPhase = source<{ rawPhase?: string } | string>({
    ask: "overlay_get_runtime_snapshot",
    event: "tarn:gameflow-phase",
    brings: "value",
    everyones: true,
});

export const useMoment = () => {
    const { value: phase = "" } = useSource(clientPhase, (said) =>
        typeof said === "string" ? said : (said.rawPhase ?? ""),
    );
    const moment = useRef<Moment>("quiet");
    moment.current = momentAfter(moment.current, phase);
    return moment.current;
};

const inUseMs = 30_000;

/**
 * Turns the window to Home when there is something new to see, but never away from a player who is using it: then Home
 * has news, and this says so.
 */
export const useTurnToHome = (moment: Moment, address: string, hasParts: (moment: Moment) => boolean) => {
    const lastUse = useRef(-Infinity);
    const [news, setNews] = useState(false);
    useLayoutEffect(() => {
        const use = () => (lastUse.current = performance.now());
        const uses = ["pointerdown", "pointermove", "wheel", "keydown"] as const;
        for (const kind of uses) addEventListener(kind, use, { passive: true });
        return () => uses.forEach((kind) => removeEventListener(kind, use));
    }, []);
    useLayoutEffect(() => {
        const turns = moment === "draft" || moment === "match" || moment === "end";
        if (!turns || !hasParts(moment) || addressNow() === "/") return;
        if (holdsUnsavedText() || performance.now() - lastUse.current < inUseMs) setNews(true);
        else open("/");
    }, [moment]);
    useLayoutEffect(() => {
        if (address === "/") setNews(false);
    }, [address]);
    return news;
};
