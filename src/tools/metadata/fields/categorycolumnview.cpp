#include "tools/metadata/fields/categorycolumnview.h"

#include "items/categories/categorymodel.h"

CategoryColumnView::CategoryColumnView(QWidget *parent)
    : QColumnView(parent)
{
    setEditTriggers(NoEditTriggers);
    // A category without children would open an empty column for its preview.
    auto *preview = new QWidget(this);
    preview->setMaximumSize(0, 0);
    setPreviewWidget(preview);
    connect(this, &QColumnView::updatePreviewWidget, this,
        [preview] { preview->parentWidget()->parentWidget()->setFixedWidth(0); });
}

void CategoryColumnView::showCategories()
{
    auto *categories = new CategoryModel(this);
    categories->readOnly = true;
    setModel(categories);
    setRootIndex(categories->index(0, 0));
}

QStringList CategoryColumnView::keywordsOf(const QModelIndex &category, bool withParents) const
{
    QStringList keywords;
    if (!category.isValid())
        return keywords;
    for (QString path = static_cast<const CategoryModel *>(model())->categoryPath(category); !path.isEmpty();
         path.truncate(path.lastIndexOf('|'))) {
        keywords.append(path);
        if (!withParents || !path.contains('|'))
            break;
    }
    return keywords;
}

#include "moc_categorycolumnview.cpp"
