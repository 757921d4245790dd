#include "tools/paint/paintdialog.h"

#include "core/settingshelper.h"
#include "platform/processend.h"
#include "tools/paint/paintwidget.h"
#include "widgets/cursorscope.h"
#include "widgets/notice.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QKeyEvent>
#include <QPointer>
#include <QVBoxLayout>

PaintDialog::PaintDialog(QWidget *parent)
    : QDialog(parent,
        Qt::Window | Qt::WindowTitleHint | Qt::WindowSystemMenuHint | Qt::WindowMaximizeButtonHint
            | Qt::WindowCloseButtonHint)
    , panel(new PaintWidget(this))
    , unsavedWork([this] { return panel->isModified(); })
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(panel);
    setWindowTitle(panel->windowTitle());
    connect(panel, &PaintWidget::accepted, this, &PaintDialog::accept);
    connect(panel, &PaintWidget::rejected, this, &PaintDialog::reject);
    connect(panel, &PaintWidget::titleChangeRequest, this, &PaintDialog::onTitleChange);
}

Bitmap PaintDialog::edit(const QString &path, const Bitmap &image)
{
    panel->setImage(path, image);
    const QSize least(700, 400);
    resize(parentWidget() ? (parentWidget()->window()->size() * 0.9).expandedTo(least) : least);
    SettingsHelper helper("Paint");
    panel->restoreSettings(helper);
    const QPointer<PaintDialog> alive = this;
    // Only the last of the mouse's places during a repaint would arrive, and a quick stroke would lose its bends.
    QCoreApplication::setAttribute(Qt::AA_CompressHighFrequencyEvents, false);
    exec();
    QCoreApplication::setAttribute(Qt::AA_CompressHighFrequencyEvents, true);
    if (!alive)
        return Bitmap();
    panel->saveSettings(helper);
    return result;
}

void PaintDialog::accept()
{
    // Else a look at the tools would leave a picture that has to be saved.
    if (!panel->isModified())
        return QDialog::accept();
    {
        const CursorScope cursor(Qt::WaitCursor);
        result = panel->result();
    }
    if (result.isNull())
        showMessage(this, QCoreApplication::translate("Misc", "Error"),
            QCoreApplication::translate("Misc", "An error occurred during processing!"), QMessageBox::Critical);
    else
        QDialog::accept();
}

void PaintDialog::reject()
{
    const QPointer<PaintDialog> alive = this;
    const bool leaves = !panel->isModified() || platform::ProcessEnd::isRequested()
        || confirmWarning(this, tr("Draw"), tr("Do you want to exit drawing and discard your changes?"));
    if (alive && leaves)
        QDialog::reject();
}

// The Return key behind a typed size ends the typing, not the drawing.
void PaintDialog::keyPressEvent(QKeyEvent *event)
{
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isReturn || !(qobject_cast<QAbstractSpinBox *>(focusWidget()) || qobject_cast<QComboBox *>(focusWidget())))
        QDialog::keyPressEvent(event);
}

#include "moc_paintdialog.cpp"
