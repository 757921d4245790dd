// The options of the batch action that writes IPTC fields: texts that may hold placeholders, one editor each.
#pragma once

#include "tools/actions/fieldpanel.h"

#include <QMap>

class IptcEditBase;

// "id_120"
QString iptcParamName(int dataset);

class DlgConvertIptc : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertIptc)

public:
    DlgConvertIptc();

    ProcessParams params() const override;
    void setParams(const ProcessParams &params) override;

private:
    void addEditors();
    void showFieldsOf(int mode);
    void loadTemplate();
    void showMenu(int dataset, const QPoint &position);

    QMap<int, IptcEditBase *> editors; // by dataset
};
