import { useLayoutEffect } from "preact/hooks";
import { useLocale } from "../shared/hooks";
import { native } from "../shared/native";
import { Link } from "../shared/parts";
import { Questions } from "../shared/parts/notice";
import { addressNow, back, HereContext, open, useAddress } from "../shared/router";
import { useSource } from "../shared/source";
import { type Locale, useTexts } from "../shared/texts";
import { useClips } from "./clips";
import { ClosePrompt } from "./close_prompt";
import { ClientState } from "./connection";
import { hasPartsFor } from "./home";
import { useKeptFocus } from "./keep_focus";
import { later } from "./later";
import { useEventsThatLead } from "./led_by_events";
import { useMoment, useTurnToHome } from "./moment";
import { hereOf, openPlaces } from "./places";
import { Shown, useShownPage } from "./shown_page";
import * as texts from "./texts";

const Spoken = later(() => import("./spoken"));

const drag = (event: PointerEvent & { currentTarget: Element }) => {
    const onControl = event.target instanceof Element && event.target.closest("a, button");
    if (event.button === 0 && !onControl) void native.window.startDragging().catch(reportError);
};

/** Until it is known whether there is something in a place, it isn't there; who can't find out sees it. */
const usePlaces = () =>
    openPlaces.filter(({ offered }) => {
        if (!offered) return true; // the same ones each time, as hooks want it
        const { value, failure } = useSource(offered);
        return value ?? failure !== undefined;
    });
type Places = ReturnType<typeof usePlaces>;

const Bar = ({ places, place, news }: { places: Places; place: string; news: boolean }) => {
    const t = useTexts(texts);
    return (
        <header class="bar" onPointerDown={drag}>
            <svg class="mark" viewBox="0 0 64 64" aria-hidden="true">
                <path d="M10 17c14 0 22 8 22 22v15M54 17c-14 0-22 8-22 22" />
                <circle cx="32" cy="12" r="5" />
            </svg>
            <nav>
                {places.map(({ name, address }) => (
                    <Link to={address} current={name === place}>
                        {t.places[name]}
                        {news && name === "home" && <i class="news" role="img" aria-label={t.news} />}
                    </Link>
                ))}
            </nav>
            <ClientState />
            <button type="button" aria-label={t.minimise} title={t.minimise} onClick={() => native.invoke("window_minimize")}>
                <svg viewBox="0 0 12 12">
                    <path d="M2 6h8" />
                </svg>
            </button>
            <button type="button" aria-label={t.close} title={t.close} onClick={() => native.invoke("window_close")}>
                <svg viewBox="0 0 12 12">
                    <path d="M2.5 2.5l7 7M9.5 2.5l-7 7" />
                </svg>
            </button>
        </header>
    );
};

/** Keys that work on every page; a page's own come first, and may keep them to themselves. */
const useKeys = (places: Places) =>
    useLayoutEffect(() => {
        const press = (event: KeyboardEvent) => {
            if (event.defaultPrevented || document.querySelector("dialog[open]")) return;
            const place = event.ctrlKey && !event.altKey ? places[Number(event.key) - 1] : undefined;
            const goesBack = (event.altKey && event.key === "ArrowLeft") || (event.key === "Escape" && addressNow() !== "/");
            if (place) open(place.address);
            else if (goesBack) back();
            else return;
            event.preventDefault();
        };
        addEventListener("keydown", press);
        return () => removeEventListener("keydown", press);
    }, [places.length]);

const textSize = 15;
const noteSize = 13;
const leastOnScreen = 11;

/** On a small screen all of the window is smaller. Its notes are as large as they have to be, up to the other text. */
const useReadableNotes = () =>
    useLayoutEffect(() => {
        const fit = () => {
            const scale = outerWidth / innerWidth || 1;
            const size = Math.min(textSize, Math.max(noteSize, leastOnScreen / scale));
            document.documentElement.style.setProperty("--note", `${size}px`);
        };
        fit();
        addEventListener("resize", fit);
        return () => removeEventListener("resize", fit);
    }, []);

export const App = ({ first }: { first: Locale }) => {
    useLocale(first);
    const t = useTexts(texts);
    const address = useAddress();
    const page = useShownPage(address);
    const places = usePlaces();
    const moment = useMoment();
    const news = useTurnToHome(moment, address, hasPartsFor);
    useClips(moment);
    useEventsThatLead();
    useKeys(places);
    useKeptFocus();
    useReadableNotes();
    return (
        <>
            <Bar places={places} place={page.found.place} news={news} />
            <HereContext.Provider value={hereOf(page.found, t)}>
                <Shown {...page} moment={moment} />
            </HereContext.Provider>
            <ClosePrompt />
            <Questions />
            <Spoken />
        </>
    );
};
