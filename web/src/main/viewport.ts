import { tellSupport } from "../shared/reports";

const measure = () => {
    const { clientWidth, clientHeight, scrollWidth, scrollHeight } = document.documentElement;
    tellSupport("main_viewport", {
        innerWidth,
        innerHeight,
        visualWidth: visualViewport?.width,
        visualHeight: visualViewport?.height,
        visualScale: visualViewport?.scale,
        devicePixelRatio,
        canvasWidth: clientWidth,
        canvasHeight: clientHeight,
        canvasScale: outerWidth / innerWidth,
        clipped: scrollWidth > clientWidth || scrollHeight > clientHeight,
    });
};

/** How the page fits its window, now and whenever its size changes: content that is blurred or cut has its reason there. */
export const followViewport = () => {
    measure();
    addEventListener("resize", measure);
};
