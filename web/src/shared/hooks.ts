import { useLayoutEffect, useState } from "preact/hooks";
import { steadyNow } from "./clock";
import { native } from "./native";
import { type Locale, speakIn } from "./texts";

// Nobody hears the list that most values travel in.
type EventOf<T> = T extends readonly [unknown] ? never : string;

/**
 * Hears an event for as long as the component is shown. It begins with the first drawing, not after it: a page hears all
 * that happens from then on, also while its window is still hidden.
 */
export const useEvent = <T>(event: EventOf<T> | undefined, handler: (value: T) => void) => {
    useLayoutEffect(() => {
        if (!event) return;
        const listening = native.listen<T>(event, handler);
        listening.catch(reportError);
        return () => void listening.then((stop) => stop()).catch(() => {});
    }, [event]);
};

/** The player's language as the page begins. */
export const firstLocale = () =>
    native.invoke<{ locale: Locale }>("settings_get_client_locale").then(
        ({ locale }) => locale,
        (): Locale => "zh-CN",
    );

/** The player's language, which he may change at any time. */
export const useLocale = (first: Locale) => {
    const [locale, setLocale] = useState(first);
    useEvent<{ locale: Locale }>("tarn:client-locale-changed", (changed) => setLocale(changed.locale));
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

/** What holds only until then by the steady clock. It may come again with the same end, so each drawing counts. */
export const useEnd = (until: number | undefined, end: () => void) =>
    useLayoutEffect(() => {
        if (until === undefined) return;
        const timer = setTimeout(end, until - steadyNow());
        return () => clearTimeout(timer);
    });
