import { useLayoutEffect, useState } from "preact/hooks";
import { useEvent } from "../shared/hooks";
import { native } from "../shared/native";
import { ClosePrompt } from "./close_prompt";
import { Connection } from "./connection";
import { usePhaseNotices } from "./phase_notices";
import { Settings } from "./settings";
import { type Locale, TextsContext, textsFor } from "./texts";

const TitleBar = ({ minimise, close }: { minimise: string; close: string }) => (
    <header
        onPointerDown={(event) => {
            if (event.button === 0 && event.target === event.currentTarget) void native.window.startDragging().catch(reportError);
        }}
    >
        <button aria-label={minimise} title={minimise} onClick={() => native.invoke("window_minimize")}>
            <svg viewBox="0 0 12 12">
                <path d="M2 6h8" />
            </svg>
        </button>
        <button aria-label={close} title={close} onClick={() => native.invoke("window_close")}>
            <svg viewBox="0 0 12 12">
                <path d="M2.5 2.5l7 7M9.5 2.5l-7 7" />
            </svg>
        </button>
    </header>
);

export const App = ({ first }: { first: Locale }) => {
    const [locale, setLocale] = useState(first);
    useEvent<[{ locale: Locale }]>("tarn:client-locale-changed", ([changed]) => setLocale(changed.locale));
    useLayoutEffect(() => {
        document.documentElement.lang = locale;
    }, [locale]);
    usePhaseNotices();
    const texts = textsFor(locale);
    return (
        <TextsContext.Provider value={texts}>
            <main>
                <TitleBar minimise={texts.minimise} close={texts.close} />
                <Connection />
                <Settings locale={locale} />
            </main>
            <ClosePrompt />
        </TextsContext.Provider>
    );
};
