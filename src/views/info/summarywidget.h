// The camera settings of one photo at a glance: the content of the browser's "Metadata" dock. GUI thread.
#pragma once

#include <QWidget>

class ZovFileInfo;
struct ZOV_METADATA_BLOCK;

// The texts as they are painted; what the file does not tell is a dash.
struct CameraSummary {
    static CameraSummary read(const ZovFileInfo &info, bool raw, const ZOV_METADATA_BLOCK *metadata);

    // Empty when there is none.
    QString flashIcon() const;
    QString meteringIcon() const;

    QString exposure, aperture, iso, model, lensName, lensModel, focalLength, exposureBias, exposureProgram;
    QString mode, colorProfile, fileSize, dimensions;
    bool gps = false;
    int flash = -1;
    int metering = -1;
};

class SummaryWidget : public QWidget {
    Q_OBJECT

public:
    explicit SummaryWidget(QWidget *parent = nullptr);

    void setInfo(const ZovFileInfo &info, bool raw, const ZOV_METADATA_BLOCK *metadata);
    void clear();

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void paintCells(QPainter &painter, const QRect &firstCell) const;
    void paintLines(QPainter &painter, QRect line) const;

    CameraSummary summary;
    bool hasInfo = false;
};
