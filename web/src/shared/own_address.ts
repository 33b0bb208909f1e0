/** The program names its own files as a host's; here they have a scheme of their own. */
export const ownAddress = (url: string) => url.replace("http://tarn-overlay.localhost/", "tarn-overlay://localhost/");
