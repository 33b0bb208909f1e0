import { useLayoutEffect } from "preact/hooks";
import { entryNow } from "../shared/router";

// Who uses the keyboard goes on from where he is. The browser forgets that place when its element goes, as with every page
// that is opened and every item that is deleted: the next Tab would lead to the window's bar.

/** Finds an element again after the page was drawn anew: by what it says, and as which of those that say the same. */
interface Mark {
    tag: string;
    label: string;
    which: number;
}

const labelOf = (element: Element) => element.getAttribute("aria-label") ?? element.textContent ?? "";
const alike = (tag: string, label: string) => [...document.querySelectorAll<HTMLElement>(tag)].filter((other) => labelOf(other) === label);
const markOf = (element: HTMLElement): Mark => {
    const [tag, label] = [element.localName, labelOf(element)];
    return { tag, label, which: alike(tag, label).indexOf(element) };
};
const foundAgain = ({ tag, label, which }: Mark) => {
    const found = alike(tag, label);
    return found[Math.min(which, found.length - 1)];
};

/** Where a page's own content begins, below its title and tabs. */
const contentOfPage = () => document.querySelector<HTMLElement>(".page > :not(header)");

const goTo = (element: HTMLElement | null | undefined) => {
    if (!element) return;
    const isPlace = element === contentOfPage() && element.tabIndex < 0;
    if (isPlace) {
        element.tabIndex = -1;
        element.addEventListener("blur", () => element.removeAttribute("tabindex"), { once: true });
    }
    element.focus({ preventScroll: true });
};

/** After each change of the window, the focus stands where the player goes on. */
export const useKeptFocus = () =>
    useLayoutEffect(() => {
        let last: { element: HTMLElement; mark: Mark; entry: number; forms: Set<HTMLFormElement> } | undefined;
        let page: Element | null = null; // whose content the player has reached
        const left = new Map<number, Mark>(); // where he was on the pages that he can go back to

        const note = (element: HTMLElement) => {
            last = { element, mark: markOf(element), entry: entryNow(), forms: new Set(document.forms) };
            left.set(last.entry, last.mark);
        };
        const successor = ({ mark, entry, forms }: NonNullable<typeof last>) => {
            const before = entryNow() < entry ? left.get(entryNow()) : undefined;
            const form = [...document.forms].find((other) => !forms.has(other));
            return (before && foundAgain(before)) ?? form?.querySelector<HTMLElement>("textarea, input") ?? foundAgain(mark) ?? contentOfPage();
        };
        const follow = () => {
            const active = document.activeElement as HTMLElement;
            const shown = document.querySelector(".page");
            if (active === document.body) {
                if (last && !last.element.isConnected) goTo(successor(last));
            } else if (shown !== page && active.matches(".bar a")) {
                goTo(contentOfPage());
            } else if (active !== last?.element || entryNow() !== last.entry) {
                note(active);
            }
            if (contentOfPage()) page = shown;
        };
        const noteTarget = ({ target }: FocusEvent) => note(target as HTMLElement);
        /** He has turned to nothing on the page. */
        const forget = ({ target, relatedTarget }: FocusEvent) => {
            if (!relatedTarget && document.hasFocus() && (target as Element).isConnected) last = undefined;
        };
        const changes = new MutationObserver(follow);
        changes.observe(document.body, { childList: true, subtree: true });
        addEventListener("focusin", noteTarget);
        addEventListener("focusout", forget);
        return () => {
            changes.disconnect();
            removeEventListener("focusin", noteTarget);
            removeEventListener("focusout", forget);
        };
    }, []);
