// Tells what a command has done on a Stage, and cancels whatever it opens. A tick is no effect: Qt
// sets that by itself, also for a command without a slot.
#pragma once

#include <QMap>
#include <QObject>
#include <QPointer>
#include <QStringList>

class QUrl;

namespace testing {

class Stage;

class Witness : public QObject {
    Q_OBJECT

public:
    explicit Witness(const Stage &stage);
    ~Witness() override;

    // Without `judging` it only cancels, which is quicker.
    void begin(bool judging);
    // Since begin(): what was opened, and the names of the facts that have changed.
    QStringList effects() const;
    bool hasCancelledDialog() const { return cancelled; }

private slots:
    void onUrl(const QUrl &url);

private:
    using Facts = QMap<QString, QString>;

    bool eventFilter(QObject *watched, QEvent *event) override;
    void cancel(QWidget *window);
    Facts facts() const;

    const Stage &stage;
    Facts before;
    QStringList happened;
    bool cancelled = false;
    QList<QMetaObject::Connection> connections;
};

} // namespace testing
