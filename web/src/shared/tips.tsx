import { useLayoutEffect, useState } from "preact/hooks";
import { call } from "./call";
import { Notice } from "./parts";
import { readingMs } from "./reading_time";
import { source, useSource } from "./source";

interface Seen {
    generation: number;
    keys: string[];
}

const seen = source<Seen>({ ask: "onboarding_tips_state", args: { payload: { op: "read" } }, everyones: true });

const mark = async (key: string) => {
    const known = seen.known.value!;
    const payload = { op: "mark", key, generation: known.generation };
    await seen.save({ ...known, keys: [...known.keys, key] }, () => call("onboarding_tips_state", { payload }));
};

/** Each tip is shown once more. */
export const bringTipsBack = async () => {
    await call("onboarding_tips_state", { payload: { op: "reset" } });
    await seen.again();
};

/** Tells, the first time, what can't be seen at once. It stays until the player leaves the page or has had enough of it. */
export const Tip = ({ name, text }: { name: string; text: string }) => {
    const key = `${name}.v1`;
    const { value } = useSource(seen);
    const [isOpen, setOpen] = useState<boolean>();
    useLayoutEffect(() => {
        if (value && isOpen === undefined) setOpen(!value.keys.includes(key));
    }, [value]);
    useLayoutEffect(() => {
        if (!isOpen) return;
        const timer = setTimeout(() => !document.hidden && void mark(key).catch(reportError), readingMs(text));
        return () => clearTimeout(timer);
    }, [isOpen]);
    if (!isOpen) return null;
    const close = () => {
        setOpen(false);
        void mark(key).catch(reportError);
    };
    return <Notice tone="info" text={text} dismiss={close} />;
};
