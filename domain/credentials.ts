/** What an address, a name and a password look like, for the forms that ask for them and the server that keeps them. */
export const emailRegex = /^[^\s@<>,;:()"]+@[^\s@<>,;:()"][^\s@<>,;:()".]*\.[^\s@<>,;:()"]+$/;
export const usernameRegex = /^[A-Za-z0-9_-]{3,30}$/;
export const passwordRegex = /^(?=.*[A-Z])(?=.*\d).{8,}$/s;
