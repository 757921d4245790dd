import QtQuick 2.5
import QtLocation 5.6

MapQuickItem {
    anchorPoint: Qt.point(image.width / 4, image.height)
    sourceItem: Image {
        id: image
        source: "marker.png"
        sourceSize: Qt.size(40, 40)
    }
}
