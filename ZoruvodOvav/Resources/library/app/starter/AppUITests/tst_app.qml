import QtQuick
import QtQuick.Controls
import QtTest
import ".."

// Uses the app as a person does. Each test begins with an app of its own.
TestCase {
    id: tests
    name: "App"
    when: windowShown
    visible: true
    width: 1100
    height: 720

    Component {
        id: fresh
        App { anchors.fill: parent }
    }

    function start(properties) {
        return createTemporaryObject(fresh, tests, properties);
    }

    // What shows these words, such as a button, or an empty field with its hint: in an open dialog or menu, or else in the app.
    function find(words, app) {
        return findIn(words, app.Overlay.overlay) ?? findIn(words, app);
    }

    function findIn(words, item) {
        if (item.visible && (item.text || item.placeholderText) === words)
            return item;
        for (let at = 0; at < item.children.length; ++at) {
            const found = findIn(words, item.children[at]);
            if (found)
                return found;
        }
        return null;
    }

    function press(words, app) {
        wait(300); // until what moves has settled
        const item = find(words, app);
        verify(item, "There is no “" + words + "” on the screen.");
        mouseClick(item);
    }

    // Into what has the keyboard. Only what an English keyboard has can be typed: no accents.
    function type(words) {
        for (const letter of words)
            keyClick(letter);
    }

    function test_addingOneCounts() {
        const app = start({kept: {count: 2}});
        press("Add one", app);
        verify(find("3", app));
    }
}
