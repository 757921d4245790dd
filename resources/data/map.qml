// The page of GPSMapWidget, which calls initializeProvider and setCoord and provides gpsApiKey.
import QtQuick 2.5
import QtQuick.Controls 2.15
import QtQuick.Layouts 1.15
import QtLocation 5.6
import QtPositioning 5.5

Rectangle {
    id: root

    property var markers: []

    function initializeProvider(provider) {
        var plugin = Qt.createQmlObject("import QtLocation 5.6; Plugin {}", map)
        var useGoogle = provider !== "osm" && plugin.availableServiceProviders.indexOf("googlemaps") >= 0
        plugin.destroy()
        map.plugin = (useGoogle ? googlePlugin : osmPlugin).createObject(map)
    }

    function deleteMarkers() {
        markers.forEach(function (marker) {
            map.removeMapItem(marker)
            marker.destroy()
        })
        markers = []
    }

    function addMarker(latitude, longitude) {
        deleteMarkers()
        var marker = Qt.createComponent("marker.qml").createObject(map)
        marker.coordinate = QtPositioning.coordinate(latitude, longitude)
        map.addMapItem(marker)
        markers = [marker]
    }

    function setCoord(latitude, longitude) {
        map.center = QtPositioning.coordinate(latitude, longitude)
        addMarker(latitude, longitude)
    }

    function hybridMapType() {
        for (var i = map.supportedMapTypes.length - 1; i >= 0; --i) {
            if (map.supportedMapTypes[i].style === MapType.HybridMap)
                return map.supportedMapTypes[i]
        }
        return null
    }

    function addMenu() {
        buttons.visible = hybridMapType() !== null
    }

    function setMapNormal() {
        map.activeMapType = map.supportedMapTypes[0]
    }

    function setMapSatellite() {
        map.activeMapType = hybridMapType()
    }

    component MapButton: Button {
        id: button
        checkable: true
        autoExclusive: true
        font.pixelSize: 16
        palette.buttonText: "black"
        palette.brightText: "black"
        background: Rectangle {
            color: button.checked ? "#bbbbbb" : button.hovered ? "#d6d6d6" : "white"
        }
    }

    Component {
        id: googlePlugin
        Plugin {
            name: "googlemaps"
            PluginParameter { name: "googlemaps.apikey"; value: gpsApiKey }
        }
    }

    Component {
        id: osmPlugin
        Plugin {
            name: "osm"
            // The tile servers turn away programs that don't name themselves.
            PluginParameter { name: "osm.useragent"; value: "Vistoria" }
        }
    }

    // Shows where the map has no tiles.
    color: "#e8e8e8"
    Label {
        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; margins: 24 }
        text: qsTr("No map yet. It comes over the network.")
        color: "#505050"
    }

    Map {
        id: map
        anchors.fill: parent
        color: "transparent"
        zoomLevel: 10
        onSupportedMapTypesChanged: root.addMenu()
    }

    RowLayout {
        id: buttons
        anchors { left: parent.left; top: parent.top; margins: 4 }
        spacing: 0
        z: map.z + 3
        visible: false

        MapButton { text: qsTr("Map"); checked: true; onClicked: root.setMapNormal() }
        MapButton { text: qsTr("Satellite"); onClicked: root.setMapSatellite() }
    }
}
