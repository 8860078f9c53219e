/*
 * Opens the dialog of the nuclide or the isomer database from its menu command. A database that is
 * not open gives an error message and no dialog; otherwise the views are redrawn once the dialog
 * has closed.
 */
#include "windows/databases/databasecommands.h"

#include "nucdata/tables/nuclidedatabase.h"
#include "platform/dbase.h"
#include "windows/databases/dbdlg.h"
#include "windows/databases/didlg.h"

template <class D> static void OpenDatabase(Host host, const DBF& database, const char* complaint)
{
    if (!database.isOpen) {
        host.user.Show(Box::Error, complaint, "Error!");
        return;
    }
    D(host).exec();
    host.commands.Post(RedrawViews);    // the chart marks isomers
}

void BindDatabaseCommands(Host host)
{
    host.commands.On(18909, [=] { OpenDatabase<TDBDlg>(host, NuclideDatabase(), "Database is not opened!"); });
    host.commands.On(29910, [=] { OpenDatabase<TDIDlg>(host, IsomerDatabase(), "Isomer Database is not opened!"); });
}
