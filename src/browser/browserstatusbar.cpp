/*
 * Shows the list's texts and the zoom in labels that hide while empty, and progress in a bar. Each
 * finished item only raises a counter; a timer redraws the bar twice a second, and whether it runs
 * also tells if work is in progress.
 */
#include "browser/browserstatusbar.h"

#include "core/mythumbsettings.h"

#include <QProgressBar>

BrowserStatusBar::BrowserStatusBar(QWidget *parent)
    : QStatusBar(parent)
    , progressBar(new QProgressBar(this))
{
    // The number of fields is fixed, so setTexts drops any text beyond the tenth. The zoom field
    // is added after them and stands to their right.
    constexpr int fieldCount = 10;
    while (fields.size() < fieldCount)
        fields.append(addField());
    zoomField = addField();

    progressBar->setMaximumWidth(200);
    addPermanentWidget(progressBar);
    progressBar->hide();
    setMinimumWidth(2);
    setMaximumHeight(fontMetrics().height() + 8);

    progressTimer.setInterval(500);
    connect(&progressTimer, &QTimer::timeout, this, &BrowserStatusBar::onProgressBarUpdate);
}

QLabel *BrowserStatusBar::addField()
{
    auto *field = new QLabel(this);
    field->setTextFormat(Qt::PlainText);
    field->setMargin(MyThumbSettings::instance()->statusBarMargin);
    field->setIndent(fontMetrics().averageCharWidth());
    field->setFixedHeight(fontMetrics().height() + 4);
    addWidget(field);
    field->hide();
    return field;
}

void BrowserStatusBar::setTexts(const QStringList &texts)
{
    for (int i = 0; i < fields.size(); ++i) {
        fields[i]->setText(texts.value(i));
        fields[i]->setVisible(!texts.value(i).isEmpty());
    }
}

void BrowserStatusBar::setZoomText(const QString &text)
{
    zoomField->setText(text);
    zoomField->setVisible(!text.isEmpty());
}

void BrowserStatusBar::startProgress(int count)
{
    total = count;
    done = 0;
    progressBar->setValue(0);
    progressBar->show();
    progressTimer.start();
}

void BrowserStatusBar::finishProgress()
{
    progressTimer.stop();
    progressBar->hide();
}

void BrowserStatusBar::onProgressBarUpdate()
{
    // 30 of 120 gives 25. The product is taken in 64 bits because it could overflow an int; a
    // total of zero shows 0, and extra steps stop at 100.
    progressBar->setValue(total > 0 ? int(qMin<qint64>(100, qint64(done) * 100 / total)) : 0);
}

#include "moc_browserstatusbar.cpp"
