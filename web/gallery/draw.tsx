import { render } from "preact";
import { Questions } from "../src/shared/parts/notice";
import { type Locale, speakIn } from "../src/shared/texts";
import { play } from "./program";
import { find, type Sample, type Samples } from "./sample";

// One sample in a page of its own.

const asked = new URLSearchParams(location.search);
const locale = asked.get("locale") as Locale;
const [folder = "", name = ""] = asked.get("name")!.split(": ");

// All of them would take longer to load than most take to draw.
const files = import.meta.glob<Samples>("../src/**/samples.tsx", { import: "default" });
export const sample = (await files[`../src/${folder}/samples.tsx`]!())[name]!;

/** Once nothing has changed for a moment; where something loads, that is longer than it waits to say so. */
const settled = () =>
    new Promise<void>((done) => {
        let timer: ReturnType<typeof setTimeout>;
        const wait = () => {
            clearTimeout(timer);
            timer = setTimeout(done, document.querySelector(".loading:empty") ? 240 : 60);
        };
        wait();
        new MutationObserver(wait).observe(document, { subtree: true, childList: true, characterData: true, attributes: true });
    });

const show = (Show: Extract<Sample, { show: unknown }>["show"]) => {
    speakIn(locale);
    document.documentElement.lang = locale;
    if (sample.style) return render(<Show />, document.body);
    render(
        <>
            <header class="bar" />
            <main class="page wide">
                <Show />
            </main>
            <Questions />
        </>,
        document.body,
    );
};

export const draw = async () => {
    play(sample, locale);
    if ("address" in sample) {
        history.replaceState(null, "", `#${sample.address}`);
        await import("../src/main/main");
        await find(".page");
    } else show(sample.show);
    await Promise.all([document.fonts.ready, settled()]);
    if (sample.after) await Promise.all([sample.after(), settled()]);
};
