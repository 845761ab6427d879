/*
 * Builds and keeps the in-memory data of each user of one edition, and connects its parts.
 * `UserDataStore` creates a user's data on first access and returns the same object until a reset
 * replaces it. The constructor of `UserData` wires the parts and adds the system files, while the
 * demo past is a separate step. Finished lab runs come back through the store, which books their
 * charges in the user's ledger.
 */
import { Channels } from './account/channels'
import { pastCharges } from './account/history'
import { Ledger } from './account/ledger'
import { addDemoSchedules } from './account/schedules/demo'
import { Occurrences } from './account/schedules/occurrences'
import { Schedules } from './account/schedules/schedules'
import { DEMO_USER_ID, labOf } from './assets/lab'
import { AgentControl } from './chat/agent-control'
import { ConversationStore } from './chat/conversation-store'
import { addDemoConversations } from './chat/demo'
import type { Edition, ResearchContext } from './editions'
import { translator } from './language'
import { Library } from './library'
import { Operations } from './workspace/operations'
import { addSampleFiles, addSystemFiles } from './samples/files'
import { Sandbox } from './workspace/sandbox'
import { Uploads } from './workspace/uploads'
import { Workspace } from './workspace/workspace'

const UNREAD_AT_START = 3

/** Everything that one edition's research service keeps for one user, in memory. */
export class UserData {
  /**
   * Field initialisers run from top to bottom, so the workspace and the ledger must stay above the
   * parts that take them.
   */
  readonly workspace = new Workspace()
  readonly operations = new Operations(this.workspace)
  readonly uploads = new Uploads(this.workspace)
  readonly ledger = new Ledger()
  readonly sandbox = new Sandbox(this.workspace, this.ledger)
  /**
   * Receives this object half built: the fields below do not exist yet, so its constructor cannot
   * use them.
   */
  readonly conversations: ConversationStore = new ConversationStore(this)
  readonly channels = new Channels()
  readonly occurrences = new Occurrences(this.channels, (...task) => this.conversations.start(...task))
  readonly schedules = new Schedules((schedule) => this.occurrences.start(schedule))

  constructor(
    readonly edition: Edition,
    readonly library: Library,
    readonly agentControl: AgentControl,
  ) {
    addSystemFiles(this.workspace, translator(edition.capabilities.default_locale))
  }

  addDemoData(): void {
    addSampleFiles(this.workspace, this.edition)
    for (const charge of pastCharges(this.edition.capabilities.currency)) this.ledger.record(charge)
    addDemoConversations(this)
    addDemoSchedules(this, this.edition)
    this.ledger.open(UNREAD_AT_START)
  }
}

/** The users of one edition. Only the demo user has a past. */
export class UserDataStore {
  /**
   * One instance for all users of the edition, so it outlives the reset of a single user.
   */
  readonly agentControl = new AgentControl()
  private readonly byUser = new Map<number, UserData>()

  constructor(private readonly context: ResearchContext) {
    // Looks the user up when the run ends instead of holding on to the data, so after a reset the
    // charge goes to the new ledger.
    labOf(context).onRunFinished(({ userId, runId }) => {
      const { library, ledger } = this.of(userId)
      const charge = library.chargeFor(runId)
      if (charge) ledger.record(charge)
    })
  }

  of(userId: number): UserData {
    return this.byUser.get(userId) ?? this.create(userId, userId === DEMO_USER_ID)
  }

  reset(userId: number, { empty = false }: { empty?: boolean }): void {
    // The lab keeps its assets outside `UserData`, so replacing that object would not clear them.
    if (empty) labOf(this.context).assetsOf(userId).length = 0
    // Without `empty`, any user gets the demo past here, whereas a first access gives it to the
    // demo user alone.
    this.create(userId, !empty)
  }

  private create(userId: number, hasPast: boolean): UserData {
    const library = new Library(labOf(this.context), userId)
    const data = new UserData(this.context.edition, library, this.agentControl)
    if (hasPast) data.addDemoData()
    // Stored last, so if adding the demo data throws, no half-filled object stays behind.
    this.byUser.set(userId, data)
    return data
  }
}
