import type { ComponentType } from "preact";
import { render } from "preact";
import { useLocale } from "../shared/hooks";
import type { Locale } from "../shared/texts";
import { type Temper, temperOf } from "./figure";

// All windows of the companion show this page. The address says which one it is, and in which language.
const asked = new URLSearchParams(location.search);

const panels: Partial<Record<string, () => Promise<ComponentType<{ temper: Temper }>>>> = {
    input: async () => (await import("./chat")).Chat,
    reply: async () => (await import("./reply")).Reply,
    menu: async () => (await import("./menu")).Menu,
    blocking: async () => (await import("./notice")).Notice,
};
const figure = async () => (await import("./pet")).Pet;

const Page = ({ shows: Shown, first }: { shows: ComponentType<{ temper: Temper }>; first: Locale }) => {
    useLocale(first);
    return <Shown temper={temperOf(asked.get("persona"))} />;
};

const Shown = await (panels[asked.get("tarnivel_companion_surface") ?? ""] ?? figure)();
render(<Page shows={Shown} first={asked.get("locale") === "en-US" ? "en-US" : "zh-CN"} />, document.body);
