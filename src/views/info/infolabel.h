// The text box that an image view lays over the picture. It sizes itself to its text and lets the
// mouse through. A child of the view, which shows, hides and places it.
#pragma once

#include <QLabel>

class InfoLabel : public QLabel {
    Q_OBJECT

public:
    explicit InfoLabel(QWidget *parent);

    void setRichText(bool rich, bool fullWidth);
    bool isRichText() const { return richText; }
    void setInfoText(const QString &text);

private:
    QSize naturalSize(const QString &plain) const;

    bool richText = false;
    bool takesFullWidth = false;
};

// The opacity, in percent, is the background's.
void setOverlayStyle(QWidget *widget, const QColor &text, const QColor &background, int opacity, const QFont &font);
