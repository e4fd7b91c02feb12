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
            screen.setSource("App.qml", Samples.samples[window.given("--screen")]);
            picture.start();
        }
    }
    Timer {
        id: picture
        interval: 400 // what moves has settled by then
        onTriggered: screen.grabToImage(result => {
            result.saveToFile(window.given("--to"));
            Qt.quit();
        })
    }
}
