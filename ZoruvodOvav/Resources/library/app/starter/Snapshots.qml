import QtQuick
import QtQuick.Controls
import "Samples.js" as Samples

// Tells the samples' names, or draws one of them into a file. view_app and the checks call it:
//     qml Snapshots.qml -- --list
//     qml Snapshots.qml -- --screen counter --to counter.png --width 1100 --height 720
ApplicationWindow {
    id: window

    function given(name) {
        const words = Qt.application.arguments;
        return words.includes(name) ? words[words.indexOf(name) + 1] : "";
    }

    // Without a graphics card, what has a shadow isn't drawn at all.
    function flatten(item) {
        item.layer.enabled = false;
        for (let at = 0; at < item.children.length; ++at)
            flatten(item.children[at]);
    }

    width: Number(given("--width")) || 1100
    height: Number(given("--height")) || 720
    visible: true

    Loader {
        id: screen
        anchors.fill: parent
    }
    Timer {
        running: true
        interval: 1
        onTriggered: {
            if (!window.given("--screen")) {
                for (const name in Samples.samples)
                    console.log("sample", name);
                Qt.quit();
                return;
            }
            const sample = Samples.samples[window.given("--screen")];
            if (!sample) {
                console.log("Samples.js has no sample of that name. It has: " + Object.keys(Samples.samples).join(", ") + ".");
                Qt.exit(1);
                return;
            }
            screen.setSource("App.qml", sample);
            picture.start();
        }
    }
    Timer {
        id: picture
        interval: 400 // what moves has settled by then
        onTriggered: {
            const all = screen.Window.contentItem; // open dialogs and menus, too
            window.flatten(all);
            all.grabToImage(result => {
                result.saveToFile(window.given("--to"));
                Qt.quit();
            });
        }
    }
}
