/** A window opened by one test would cover the page of those that follow, and a covered page draws once a second. */
window.open = () => null;
