import { useLayoutEffect, useMemo, useRef, useState } from "preact/hooks";
import { call } from "../shared/call";
import { steadyNow } from "../shared/clock";
import { useEvent } from "../shared/hooks";
import { deliver } from "../shared/lines";
import { chosenMicrophone, useLookForMicrophones } from "../shared/microphones";
import { useSource } from "../shared/source";
import { voiceControl } from "../shared/speaker";
import { type Hearing, listen, type Ports, Talk } from "../shared/talk";
import { currentLocale } from "../shared/texts";
import { openTextBox, openToRead } from "./panel_window";
import { isAsleep, isQuiet, runtime, tell } from "./runtime";

/** For so long after his wish it is plain to the player what a failure is about. Later a text box would only disturb him. */
const answersForMs = 15_000;

/** Hears what the player says to the figure: while he holds it, or all the time. */
export const useHearing = () => {
    const [hearing, setHearing] = useState<Hearing>(null);
    const [isWished, setListens] = useState(false); // anew whenever it comes: an open microphone is his choice every time
    const { value: isAwake = false } = useSource(runtime, (now) => !isQuiet(now) && !isAsleep(now));
    const listens = isWished && isAwake;
    const lastWish = useRef<{ at: number; trouble?: string }>({ at: -answersForMs });
    const hasJustWished = () => performance.now() - lastWish.current.at < answersForMs;
    const noteWish = () => (lastWish.current = { at: performance.now() });
    const wish = (on: boolean) => {
        if (on) noteWish();
        setListens(on);
    };
    const hasTextBox = useRef(false); // its page; the window is there earlier
    const tellTrouble = (trouble: string) => tell("tarn:companion-heard", { hearing: null, trouble });
    const tellOnce = async (trouble: string) => {
        const isOpen = await openTextBox();
        if (isOpen && hasTextBox.current) return tellTrouble(trouble);
        if (!hasJustWished()) return;
        lastWish.current.trouble = trouble;
        if (!isOpen) await openToRead();
    };
    useLookForMicrophones();
    useEvent("tarn:companion-native-hidden", () => setListens(false));
    // A text box that was opened for it can't hear of it before it is there.
    useEvent("tarn:companion-writing", () => {
        hasTextBox.current = true;
        const { trouble } = lastWish.current;
        if (!trouble || !hasJustWished()) return;
        lastWish.current.trouble = undefined;
        void tellTrouble(trouble).catch(reportError);
    });
    const now = useMemo(() => ({ listens }), []);
    now.listens = listens;
    const ports = useMemo(
        (): Ports => ({
            ask: (command, args) => call(command, args as Record<string, unknown>),
            // Questions are for the coach, who hears them himself.
            take: (said) => deliver({ control: voiceControl, question: async () => false }, said),
            now: steadyNow,
            language: () => (currentLocale() === "en-US" ? "en" : "zh"),
            microphone: chosenMicrophone,
            listens: () => now.listens,
            show: (next) => {
                setHearing(next);
                void tell("tarn:companion-heard", { hearing: next }).catch(reportError);
            },
            fail: ({ code }) => void tellOnce(code).catch(reportError),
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
    const hold = (down: boolean, reason: string) => {
        noteWish();
        return talk.hold({ down, reason });
    };
    return { hearing, wish, hold };
};
