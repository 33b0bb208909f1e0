import { commonTo, type Panels } from "../overlay/panels";
import { native } from "./native";

/**
 * A page lies on black where no compositor blends windows. There, its window consists of these elements alone from now on.
 * What goes is told before the page is painted without it; what comes, once it has been painted.
 */
export const showOnly = (selector: string) => {
    let told = "[]";
    let areas: Panels = new Map();
    const areasNow = (): Panels =>
        new Map(
            [...document.querySelectorAll(selector)].map((element, index) => {
                const { left, top, right, bottom } = element.getBoundingClientRect();
                return [`${index}`, [left, top, right, bottom]];
            }),
        );
    const tell = (now: Panels) => {
        const text = JSON.stringify([...now.values()]);
        if (text === told) return;
        told = text;
        areas = now;
        native.window.setVisibleAreas([...now.values()]).catch(reportError);
    };
    const follow = () => {
        tell(commonTo(areas, areasNow()));
        requestAnimationFrame(() => requestAnimationFrame(() => tell(areasNow())));
    };
    new MutationObserver(follow).observe(document.body, { childList: true, subtree: true, characterData: true, attributeFilter: ["style", "class"] });
    addEventListener("resize", follow);
    document.fonts.ready.then(follow, reportError);
};
