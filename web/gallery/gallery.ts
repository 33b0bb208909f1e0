import { cutTexts } from "./cut_texts";
import { overlayAddresses } from "./overlay_pages";
import { names, namesAtEveryScale, samples } from "./samples";

// Shows the samples one at a time, each in a page of its own. A test drives the same page through `gallery`.

interface SampleWindow extends Window {
    sample?: { drawn: Promise<void>; errors: string[] };
}

const frame = document.createElement("iframe");

const show = async (name: string, locale: string) => {
    const loaded = new Promise((done) => frame.addEventListener("load", done, { once: true }));
    const { style = "main", size: [width, height] = [] } = samples.get(name) ?? {};
    Object.assign(frame.style, { width: width ? `${width}px` : "", height: height ? `${height}px` : "" });
    frame.src = `./frame.html?${new URLSearchParams({ name, locale, style })}`;
    await loaded;
    const shown = frame.contentWindow as SampleWindow;
    await shown.sample?.drawn.catch((error) => shown.sample?.errors.push(String(error)));
    return shown;
};

const gallery = {
    names,
    namesAtEveryScale,
    /** Draws a sample and tells what is wrong with it. */
    async check(name: string, locale: string) {
        document.body.className = "alone";
        const { sample, document: page } = await show(name, locale);
        if (!sample) return ["the sample has no page"];
        return [...sample.errors, ...cutTexts(page).map((text) => `cut: ${text}`)];
    },
    /** Overlay pages that draw on when nobody sees them, or never drew at all. */
    async restless() {
        const faults = await Promise.all(
            overlayAddresses.map(async (address) => {
                const page = document.createElement("iframe");
                page.src = `./rest.html${address}`;
                Object.assign(page.style, { position: "fixed", inset: "0" }); // time goes slowly for frames out of sight
                const loaded = new Promise((done) => page.addEventListener("load", done, { once: true }));
                document.body.append(page);
                await loaded;
                const { lived } = page.contentWindow as Window & { lived?: Promise<{ inUse: number; atRest: number; errors: string[] }> };
                const { inUse, atRest, errors } = await lived!;
                return inUse && !atRest && !errors.length ? [] : [`${address}: ${inUse} drawings in use, ${atRest} at rest ${errors.join()}`];
            }),
        );
        return faults.flat();
    },
};
declare global {
    interface Window {
        gallery: typeof gallery;
    }
}
window.gallery = gallery;

const list = document.createElement("nav");
const follow = () => {
    const [name = names[0]!, locale = "zh-CN"] = decodeURI(location.hash.slice(1)).split("|");
    const link = (to: string, language: string, text: string) => {
        const made = document.createElement("a");
        made.href = `#${to}|${language}`;
        made.textContent = text;
        if (to === name && language === locale) made.setAttribute("aria-current", "page");
        return made;
    };
    list.replaceChildren(link(name, "zh-CN", "中文"), link(name, "en-US", "English"), ...names.map((to) => link(to, locale, to)));
    void show(name, locale);
};
document.body.append(list, frame);
addEventListener("hashchange", follow);
if (!new URLSearchParams(location.search).has("test")) follow();
