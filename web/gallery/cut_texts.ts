const clips = (element: Element) => {
    const { overflowX, overflowY } = getComputedStyle(element);
    return { x: overflowX === "hidden" || overflowX === "clip", y: overflowY === "hidden" || overflowY === "clip" };
};

/** Texts that don't fit where they stand: beyond the window's sides, or cut by an element around them. */
export const cutTexts = (page: Document) => {
    const view = page.defaultView!;
    const cut = new Set<string>();
    const texts = page.createTreeWalker(page.body, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
        const text = texts.currentNode;
        const holder = text.parentElement!;
        if (!text.textContent?.trim() || !holder.checkVisibility()) continue;
        const range = page.createRange();
        range.selectNodeContents(text);
        const { left, right, top, bottom } = range.getBoundingClientRect();
        if (left < -1 || right > view.innerWidth + 1) cut.add(text.textContent);
        for (let around: Element | null = holder; around && around !== page.documentElement; around = around.parentElement) {
            const { x, y } = clips(around);
            const room = around.getBoundingClientRect();
            const outside = (x && (left < room.left - 1 || right > room.right + 1)) || (y && (top < room.top - 2 || bottom > room.bottom + 2));
            if (outside && around !== page.body) cut.add(text.textContent);
        }
    }
    return [...cut];
};
