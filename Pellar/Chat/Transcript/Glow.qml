import QtQuick
import Qt5Compat.GraphicalEffects

// A light that fades outward.
RadialGradient {
    property color color
    property real strength

    horizontalRadius: width / 2
    verticalRadius: height / 2
    gradient: Gradient {
        GradientStop { position: 0; color: Qt.alpha(glow.color, glow.strength) }
        GradientStop { position: 1; color: Qt.alpha(glow.color, 0) }
    }
    id: glow
}
