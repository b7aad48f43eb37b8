#pragma once
// The shared tables as another process sees them: it is started for each look, knows nothing but the folder, and
// reads while the agent may write.

#include <map>
#include <string>

// The number of records by the table's path.
std::map<std::string, unsigned> tablesSeenByAnotherProcess( std::string const & root );

// The work of that process.
int showTables( std::string const & root );
