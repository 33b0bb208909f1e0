import { useLayoutEffect, useMemo, useState } from "preact/hooks";
import { call } from "../shared/call";
import { useEvent } from "../shared/hooks";
import { deliver } from "../shared/lines";
import { useSource } from "../shared/source";
import { voiceControl } from "../shared/speaker";
import { type Hearing, listen, type Ports, Talk } from "../shared/talk";
import { currentLocale } from "../shared/texts";
import { isAsleep, isQuiet, runtime, tell } from "./runtime";

/** Hears what the player says to the figure: while he holds it, or all the time. */
export const useHearing = () => {
    const [hearing, setHearing] = useState<Hearing>(null);
    const [isWished, setListens] = useState(false); // anew whenever it comes: an open microphone is his choice every time
    const { value: isAwake = false } = useSource(runtime, (now) => !isQuiet(now) && !isAsleep(now));
    const listens = isWished && isAwake;
    useEvent("tarn:companion-native-hidden", () => setListens(false));
    const now = useMemo(() => ({ listens }), []);
    now.listens = listens;
    const ports = useMemo(
        (): Ports => ({
            ask: (command, args) => call(command, args as Record<string, unknown>),
            // Questions are for the coach, who hears them himself.
            take: (said) => deliver({ control: voiceControl, question: async () => false }, said),
            now: Date.now,
            language: () => (currentLocale() === "en-US" ? "en" : "zh"),
            listens: () => now.listens,
            show: (next) => {
                setHearing(next);
                void tell("tarn:companion-heard", { hearing: next }).catch(reportError);
            },
            fail: ({ code }) => void tell("tarn:companion-heard", { hearing: null, trouble: code }).catch(reportError),
            sleep: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
        }),
        [],
    );
    const talk = useMemo(() => new Talk(ports), []);
    useLayoutEffect(() => {
        if (!listens) return;
        const stop = new AbortController();
        void listen(ports, stop.signal).catch(reportError);
        return () => stop.abort();
    }, [listens]);
    return { hearing, setListens, hold: (down: boolean, reason: string) => talk.hold({ down, reason }) };
};
