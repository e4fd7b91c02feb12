import QtQuick

// A change of colour or opacity that answers like a spring.
PropertyAnimation {
    property int response

    duration: response * 1.5
    easing.type: Easing.BezierSpline
    easing.bezierCurve: [0.22, 0.28, 0.06, 1.11, 1, 1]
}
