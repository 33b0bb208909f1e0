import { find, type Samples } from "../../../gallery/sample";

const search = (word: string) => async () => {
    const field = await find<HTMLInputElement>("[type=search]");
    field.value = word;
    field.dispatchEvent(new Event("input", { bubbles: true }));
};

export default {
    first: { address: "/settings" },
    "too small a screen": {
        address: "/settings/program",
        answers: { window_get_display_scale: { userScalePercent: 150, actualScalePercent: 85, autoFitted: true } },
    },
    coach: { address: "/settings/coach" },
    "found in the other language": { address: "/settings", after: search("音量") },
    "found in this language": { address: "/settings", after: search("volume") },
    "nothing found": { address: "/settings", after: search("zzz") },
} satisfies Samples;
