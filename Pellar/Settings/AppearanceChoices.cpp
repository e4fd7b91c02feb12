#include "Settings/AppearanceChoices.h"

QList<Theme> AppearanceChoices::themes(bool isLight)
{
    QList<Theme> themes = Theme::all();
    themes.removeIf([isLight](const Theme &theme) { return theme.isLight != isLight; });
    return themes;
}
