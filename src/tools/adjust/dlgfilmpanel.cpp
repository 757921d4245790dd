#include "tools/adjust/dlgfilmpanel.h"

#include "core/recordstream.h"
#include "core/settingshelper.h"
#include "tools/actions/clut.h"
#include "tools/actions/dlgconvertfilm.h"
#include "widgets/diskanswer.h"

#include <QFileDialog>
#include <QPointer>
#include <QPushButton>
#include <QVBoxLayout>

static QString filmFolder()
{
    const QString chosen = SettingsHelper("FilmDlg").settings().value("folder").toString();
    return chosen.isEmpty() || colorTablesIn(chosen).isEmpty() ? colorTableFolder() : chosen;
}

DlgFilmPanel::DlgFilmPanel(DlgConvertFilm *films)
    : DlgProcessPanel(nullptr, films)
    , films(films)
{
    auto *pbFolder = new QPushButton("...", this);
    pbFolder->setToolTip(QCoreApplication::translate("Misc", "Choose a directory"));
    pbFolder->setAutoDefault(false);
    static_cast<QVBoxLayout *>(layout())->addWidget(pbFolder, 0, Qt::AlignRight);
    connect(pbFolder, &QPushButton::clicked, this, &DlgFilmPanel::onFolder);
    films->showFolder(filmFolder());
}

void DlgFilmPanel::onFolder()
{
    const QPointer<DlgFilmPanel> alive = this;
    const QString former = filmFolder();
    const QString folder = QFileDialog::getExistingDirectory(
        this, QCoreApplication::translate("Misc", "Choose a directory"), answeringPlace(former));
    if (!alive || folder.isEmpty() || folder == former)
        return;
    SettingsHelper("FilmDlg").settings().setValue("folder", folder);
    films->showFolder(filmFolder());
}

std::unique_ptr<BitmapProcessBase> DlgFilmPanel::createProcess() const
{
    const ProcessParams params = films->params();
    auto process = std::make_unique<BitmapProcessClut>();
    process->intensity = params.integer("intensity");
    if (const QString path = params.text("clut"); !path.isEmpty())
        process->table.load(path);
    return process;
}

QByteArray DlgFilmPanel::saveState() const
{
    const ProcessParams params = films->params();
    QByteArray state;
    RecordStream stream(&state);
    // The name comes last: versions that don't know it find the film by its row.
    stream << 1 << params.integer("intensity") << films->currentFilm() << params.text("clut").section('/', -1);
    return state;
}

bool DlgFilmPanel::restoreState(const QByteArray &state)
{
    RecordStream stream(state);
    int version = 0, intensity = 0, row = 0;
    stream >> version >> intensity >> row;
    if (stream.status() != QDataStream::Ok || version != 1)
        return false;
    QString name;
    stream >> name;
    if (!name.isEmpty())
        row = films->findFilm(name);
    films->setIntensity(intensity);
    films->setCurrentFilm(row);
    return true;
}

void DlgFilmPanel::reset()
{
    films->setIntensity(100);
}

#include "moc_dlgfilmpanel.cpp"
