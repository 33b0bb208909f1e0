import { createContext } from "preact";
import { useContext, useLayoutEffect, useRef, useState } from "preact/hooks";

// Addresses stand behind "#" and look like "/matches/5210/review?at=754". The browser keeps the list of those that
// were visited; each entry remembers how far it was scrolled.

export const addressNow = () => decodeURI(location.hash.slice(1)) || "/";

/** Which of the visited pages this is: one that the player goes back to has a lower number. */
export const entryNow = (): number => history.state?.entry ?? 0;
const scrolled = new Map<number, number>();
const listeners = new Set<() => void>();
const tellAll = () => listeners.forEach((changed) => changed());

/** The only way from one page to another. */
export const open = (address: string) => {
    if (address === addressNow()) return;
    const next = entryNow() + 1;
    for (const old of scrolled.keys()) if (old >= next) scrolled.delete(old);
    history.pushState({ entry: next }, "", `#${address}`);
    tellAll();
};

/** To where the player came from; `otherwise` if this is where he began. */
export const back = (otherwise = "/") => (entryNow() > 0 ? history.back() : open(otherwise));

export const useAddress = () => {
    const [address, setAddress] = useState(addressNow);
    useLayoutEffect(() => {
        const follow = () => setAddress(addressNow());
        listeners.add(follow);
        addEventListener("popstate", follow);
        return () => {
            listeners.delete(follow);
            removeEventListener("popstate", follow);
        };
    }, []);
    return address;
};

/** Give the result to the element that scrolls: who comes back finds it as he left it. */
export const useScrollPosition = <E extends HTMLElement>() => {
    const element = useRef<E>(null);
    useLayoutEffect(() => {
        const { current } = element;
        if (!current) return;
        const mine = entryNow();
        const before = scrolled.get(mine);
        if (before) current.scrollTop = before; // has the page laid out at once, which the first picture can't wait for
        const remember = () => scrolled.set(mine, current.scrollTop);
        current.addEventListener("scroll", remember, { passive: true });
        return () => current.removeEventListener("scroll", remember);
    }, []);
    return element;
};

const unsaved = new Map<string, string>();
const shown = new Set<string>(); // names of the texts on the page

/** Whether this text waits for him; without a name, whether the page that he looks at holds one that isn't saved. */
export const holdsUnsavedText = (name?: string) => (name ? unsaved.has(name) : [...shown].some((each) => unsaved.has(each)));

/**
 * A text that the player is writing. It waits for him when he leaves the page; `done` forgets it, once it is saved or
 * thrown away. `name` says which text it is.
 */
export const useDraft = (name: string, first = "") => {
    const [written, setWritten] = useState(unsaved.get(name));
    const text = written ?? first;
    const write = (to: string) => {
        if (to === first) unsaved.delete(name);
        else unsaved.set(name, to);
        setWritten(to === first ? undefined : to);
    };
    useLayoutEffect(() => {
        shown.add(name);
        return () => void shown.delete(name);
    }, [name]);
    return { text, write, isChanged: text !== first, done: () => void unsaved.delete(name) };
};

/** Where a page stands among the others, as the frame tells it. */
export interface Here {
    /** The pages beside this one, if there are any. */
    tabs: { address: string; name: string; open: boolean }[];
    /** What they have in common. It stands above them all, so that the tabs stay where they are. */
    title?: string;
    /** The page above it. */
    parent?: { address: string; name: string };
}
export const HereContext = createContext<Here>({ tabs: [] });
export const useHere = () => useContext(HereContext);
