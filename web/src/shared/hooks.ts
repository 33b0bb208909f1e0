import { useLayoutEffect, useState } from "preact/hooks";
import { native } from "./native";
import { type Locale, speakIn } from "./texts";

// Both begin with the first drawing of the page, not after it: a page hears all that happens from then on, also while
// its window is still hidden.

/** Hears an event for as long as the component is shown. */
export const useEvent = <T>(event: string | undefined, handler: (payload: T) => void) => {
    useLayoutEffect(() => {
        if (!event) return;
        const listening = native.listen<T>(event, handler);
        listening.catch(reportError);
        return () => void listening.then((stop) => stop()).catch(() => {});
    }, [event]);
};

/**
 * What a command answers, kept up to date by an event whose first value replaces it. Undefined until the answer is
 * there; null when the program can't tell.
 */
export const useAnswer = <T>(command: string, event?: string) => {
    const [value, setValue] = useState<T | null | undefined>();
    useEvent<[T]>(event, ([next]) => setValue(next));
    useLayoutEffect(() => {
        // An event that came first is newer than the answer.
        const keepNewer = (answer: T | null) => setValue((now) => (now === undefined ? answer : now));
        native.invoke<T>(command).then(keepNewer, () => keepNewer(null));
    }, [command]);
    return [value, setValue] as const;
};

/** The player's language, which he may change at any time. */
export const useLocale = (first: Locale) => {
    const [locale, setLocale] = useState(first);
    useEvent<[{ locale: Locale }]>("tarn:client-locale-changed", ([changed]) => setLocale(changed.locale));
    speakIn(locale);
    useLayoutEffect(() => {
        document.documentElement.lang = locale;
    }, [locale]);
    return locale;
};

/** State that the program tells only once: it is there again when the page has lost its process. */
export const useKept = <T>(name: string, first: T) => {
    const [value, setValue] = useState<T>(() => JSON.parse(sessionStorage.getItem(name) ?? "null") ?? first);
    useLayoutEffect(() => sessionStorage.setItem(name, JSON.stringify(value)), [value]);
    return [value, setValue] as const;
};
