/**
 * Tells the styles how large the page is, in its own pixels. In letter sizes the engine takes vw and vh for larger by as much as
 * the page is zoomed, so that letters would grow twice where the desktop or the player wants everything larger.
 */
export const followPageSize = () => {
    const { style } = document.documentElement;
    const tell = () => {
        style.setProperty("--page-width", `${innerWidth}px`);
        style.setProperty("--page-height", `${innerHeight}px`);
    };
    addEventListener("resize", tell);
    tell();
};
