// The browser keeps these from one test file to the next, and which comes before which is chance.
localStorage.clear();
sessionStorage.clear();
