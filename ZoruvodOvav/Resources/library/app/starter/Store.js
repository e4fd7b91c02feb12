.pragma library
.import QtQuick.LocalStorage as Storage

// What the app keeps, as one value in the folder data.
function database() {
    const database = Storage.LocalStorage.openDatabaseSync("App", "", "What the app keeps", 0);
    database.transaction(change => change.executeSql("CREATE TABLE IF NOT EXISTS kept (id INTEGER PRIMARY KEY CHECK (id = 1), value TEXT NOT NULL)"));
    return database;
}

// A value that is saved already may lack what a newer app keeps: that comes from `otherwise`.
function load(otherwise) {
    let value = {};
    database().readTransaction(look => {
        const rows = look.executeSql("SELECT value FROM kept").rows;
        if (rows.length > 0)
            value = JSON.parse(rows.item(0).value);
    });
    return Object.assign({}, otherwise, value);
}

function save(value) {
    database().transaction(change => change.executeSql("INSERT OR REPLACE INTO kept VALUES (1, ?)", [JSON.stringify(value)]));
}
