.pragma library

// What each screen in app.json shows in a picture: the properties of App, by the screen's name.
const samples = {
    "counter": {kept: {count: 3}},
};
