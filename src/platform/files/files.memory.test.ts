import { describeDataFiles } from './files.cases'
import { createMemoryFiles } from './files.memory'

describeDataFiles('memory', async () => createMemoryFiles())
